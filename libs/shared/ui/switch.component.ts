import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';

/**
 * An on/off switch labelled "ON" or "OFF". It shows `checked` and reports a press; the host changes the value. A
 * disabled switch can still be focused, so that its tooltip can say why it is disabled.
 */
@Component({
  selector: 'orvend-switch',
  template: `
    <button
      type="button"
      role="switch"
      [attr.aria-checked]="checked()"
      [attr.aria-label]="label()"
      [attr.aria-disabled]="disabled()"
      (click)="disabled() || checkedChange.emit(!checked())"
    >
      <span class="word" aria-hidden="true">{{ checked() ? 'ON' : 'OFF' }}</span>
      <span class="thumb"></span>
    </button>
  `,
  styleUrl: './switch.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SwitchComponent {
  readonly checked = input.required<boolean>();
  /** The accessible name. */
  readonly label = input.required<string>();
  readonly disabled = input(false);
  readonly checkedChange = output<boolean>();
}
