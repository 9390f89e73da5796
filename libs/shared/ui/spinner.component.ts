import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/** Something is under way; the words beside it say what. */
@Component({
  selector: 'orvend-spinner',
  template: '',
  styleUrl: './spinner.component.scss',
  host: { 'aria-hidden': 'true', '[style.width.px]': 'size()', '[style.height.px]': 'size()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SpinnerComponent {
  readonly size = input(16);
}
