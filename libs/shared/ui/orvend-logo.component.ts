/*
 * Draws the brand mark as an inline SVG whose height is given and whose width follows from the 24
 * by 33 view box. The path's `currentColor` picks up the brand colour set on the host.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

@Component({
  selector: 'orvend-logo',
  template: `
    <span title="Ostrel Orvend">
      <svg role="img" aria-label="Ostrel" viewBox="0 0 24 33" [attr.width]="width()" [attr.height]="size()">
        <path
          fill="currentColor"
          fill-rule="evenodd"
          d="M0 9a9 9 0 0 1 9-9h15v24a9 9 0 0 1-9 9H0Zm7 3v13h6a4 4 0 0 0 4-4V8h-6a4 4 0 0 0-4 4Z"
        />
      </svg>
    </span>
  `,
  styles: `
    :host {
      color: var(--color-brand);
    }
    span,
    svg {
      display: block;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OrvendLogoComponent {
  /** The height in pixels. */
  readonly size = input(30);

  /**
   * Rounded to whole pixels: the default height of 30 gives 21.8, so 22.
   */
  protected readonly width = computed(() => Math.round((this.size() * 24) / 33));
}
