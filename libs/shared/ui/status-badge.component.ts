import { ChangeDetectionStrategy, Component, input } from '@angular/core';

@Component({
  selector: 'orvend-status-badge',
  template: `<span class="badge-dot"></span><span class="badge-label">{{ label() }}</span>`,
  styleUrl: './status-badge.component.scss',
  host: { '[class]': '"badge badge-" + status()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StatusBadgeComponent {
  readonly status = input<'idle' | 'running' | 'success' | 'error' | 'warning'>('idle');
  readonly label = input('');
}
