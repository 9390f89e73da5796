/*
 * Draws an input that takes its error and help from the settings field around it, if there is one,
 * for the icon and for screen readers. Typing raises `valueChange`, and the parent passes the new
 * text back through `value`. A locked password is shown as an empty box with a placeholder that
 * says so.
 */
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
      [value]="isLocked() ? '' : value()"
      [placeholder]="isLocked() ? 'Stored, but locked' : placeholder()"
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
  /**
   * Carries the whole text at each input event. For a locked password that is just what was typed,
   * as the box started empty.
   */
  readonly valueChange = output<string>();

  /** Such a password can only be replaced as a whole. */
  protected readonly isLocked = computed(() => isLockedPassword(this.value()));
  /**
   * Null outside a settings field; the box then shows no error and has no description.
   */
  protected readonly field = inject(SettingsFieldComponent, { optional: true });
  protected readonly errorIcon = faCircleExclamationOutline;
}
