import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { isLockedPassword } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCircleExclamationOutline } from '@orvend/shared-utils';
import { SettingsFieldComponent } from './settings-field.component';

/** A text box that is marked when the field around it has an error. Projected buttons stand at its end. */
@Component({
  selector: 'orvend-text-box',
  template: `
    <input
      #box
      class="box"
      autocomplete="off"
      spellcheck="false"
      [type]="masked() ? 'password' : 'text'"
      [value]="shown()"
      [placeholder]="placeholder()"
      [attr.aria-label]="label()"
      [attr.aria-invalid]="field?.error() ? true : null"
      [attr.aria-description]="field?.error() || field?.help() || null"
      (input)="valueChange.emit(box.value)"
    />
    @if (field?.error()) {
      <orvend-icon [icon]="errorIcon | faToSvgIcon" />
    }
    <ng-content />
  `,
  styleUrl: './text-box.component.scss',
  host: { class: 'inset' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TextBoxComponent {
  readonly value = input('');
  readonly label = input.required<string>();
  readonly placeholder = input('');
  readonly masked = input(false);
  readonly valueChange = output<string>();

  /** A locked password can only be replaced as a whole. */
  protected readonly shown = computed(() => (isLockedPassword(this.value()) ? '' : this.value()));
  protected readonly field = inject(SettingsFieldComponent, { optional: true });
  protected readonly errorIcon = faCircleExclamationOutline;
}
