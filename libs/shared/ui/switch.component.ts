import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';

/**
 * An on/off switch that says "ON" or "OFF" inside. It shows `checked` and reports what the person asked for. A disabled
 * one is still reached with Tab, so that its tooltip can say why.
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
