import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { ParameterType } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCode } from '@orvend/shared-utils';
import { ColumnMenuComponent } from '../../fields/column-menu.component';
import { PasswordBoxComponent } from '../../fields/password-box.component';
import { TextBoxComponent } from '../../fields/text-box.component';
import { ParameterLabelComponent } from './parameter-label.component';

/** A text or a password that may take values from the data file. */
@Component({
  selector: 'orvend-variable-text-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <div class="beside">
      @if (isPassword()) {
        <orvend-password-box
          [label]="parameter().label"
          [placeholder]="placeholder()"
          [value]="value()"
          (valueChange)="valueChange.emit($event)"
        />
      } @else {
        <orvend-text-box
          [label]="parameter().label"
          [placeholder]="placeholder()"
          [value]="value()"
          (valueChange)="valueChange.emit($event)"
        />
      }
      <orvend-column-menu heading="Insert variable" [columns]="columns()" (chosen)="valueChange.emit(value() + $event)">
        <orvend-icon [icon]="insertIcon | faToSvgIcon" />
      </orvend-column-menu>
    </div>
  `,
  styles: `
    .beside {
      display: flex;
      gap: var(--space-2);
    }
  `,
  imports: [
    ColumnMenuComponent,
    FaToSvgIconPipe,
    IconComponent,
    ParameterLabelComponent,
    PasswordBoxComponent,
    TextBoxComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class VariableTextParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly columns = input<readonly string[]>([]);
  readonly valueChange = output<string>();

  protected readonly insertIcon = faCode;
  protected readonly isPassword = computed(() => this.parameter().type === ParameterType.PASSWORD);
  protected readonly placeholder = computed(() => this.parameter().placeholder || this.parameter().label);
}
