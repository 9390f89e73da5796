import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { PasswordBoxComponent } from '../../fields/password-box.component';
import { ParameterLabelComponent } from './parameter-label.component';

@Component({
  selector: 'orvend-password-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <orvend-password-box
      [label]="parameter().label"
      [placeholder]="parameter().label"
      [value]="value()"
      (valueChange)="valueChange.emit($event)"
    />
  `,
  imports: [ParameterLabelComponent, PasswordBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PasswordParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly valueChange = output<string>();
}
