/*
 * Wraps a text box and puts a button at its end that switches between masked and readable text.
 * The password itself passes through: `value` goes down to the text box, and each change comes
 * back up, so the parent has to store it.
 */
import { ChangeDetectionStrategy, Component, input, output, signal } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faEye, faEyeSlash } from '@orvend/shared-utils';
import { TextBoxComponent } from './text-box.component';

/** A password, masked until the person asks to see it. */
@Component({
  selector: 'orvend-password-box',
  template: `
    <orvend-text-box
      [masked]="!isShown()"
      [label]="label()"
      [placeholder]="placeholder()"
      [value]="value()"
      (valueChange)="valueChange.emit($event)"
    >
      <button
        type="button"
        class="icon-button"
        [attr.aria-label]="(isShown() ? 'Hide ' : 'Show ') + label()"
        [attr.aria-pressed]="isShown()"
        (click)="isShown.set(!isShown())"
      >
        <orvend-icon [icon]="(isShown() ? hideIcon : showIcon) | faToSvgIcon" />
      </button>
    </orvend-text-box>
  `,
  styles: `
    :host {
      flex: 1;
      min-width: 0;
    }
  `,
  imports: [FaToSvgIconPipe, IconComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PasswordBoxComponent {
  readonly value = input('');
  /**
   * Also names the button: with "Password" it reads "Show Password", and "Hide Password" after a
   * click.
   */
  readonly label = input.required<string>();
  readonly placeholder = input('');
  readonly valueChange = output<string>();

  /**
   * One flag drives the mask, the icon and the button's label, so they can't disagree.
   */
  protected readonly isShown = signal(false);
  protected readonly showIcon = faEye;
  protected readonly hideIcon = faEyeSlash;
}
