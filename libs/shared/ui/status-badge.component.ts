/*
 * Shows a status as a small pill. `status` sets the classes on the host and, through `TONES`, the
 * `data-tone` of the pill, while the words come from `label` alone.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

/**
 * Its keys are also the values that `status` accepts. `running`, for example, gives the class
 * `badge-running` and the tone `info`.
 */
const TONES = { idle: 'neutral', running: 'info', success: 'success', error: 'error', warning: 'warning' } as const;

@Component({
  selector: 'orvend-status-badge',
  template: `
    <span class="pill" [attr.data-tone]="tone()">
      <span class="badge-dot dot"></span><span class="badge-label">{{ label() }}</span>
    </span>
  `,
  styleUrl: './status-badge.component.scss',
  host: { '[class]': '"badge badge-" + status()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StatusBadgeComponent {
  readonly status = input<keyof typeof TONES>('idle');
  readonly label = input('');

  protected readonly tone = computed(() => TONES[this.status()]);
}
