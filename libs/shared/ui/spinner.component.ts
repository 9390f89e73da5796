import { ChangeDetectionStrategy, Component } from '@angular/core';

/** Something is under way; the words beside it say what. As large as an icon in its place. */
@Component({
  selector: 'orvend-spinner',
  template: `<svg viewBox="0 0 16 16"><circle cx="8" cy="8" r="6.25" pathLength="10" /></svg>`,
  styleUrl: './spinner.component.scss',
  host: { class: 'icon', 'aria-hidden': 'true' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SpinnerComponent {}
