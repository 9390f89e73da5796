import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { SvgIcon } from '@orvend/shared-utils';

/**
 * Draws an icon in the current text colour: `<orvend-icon [icon]="faPlus | faToSvgIcon" />`. 16 px wide, unless it has
 * the class "small" (14) or "large" (20) or the piece around it says otherwise. Silent for screen readers.
 */
@Component({
  selector: 'orvend-icon',
  template: `
    <svg [attr.viewBox]="icon().viewBox" [attr.preserveAspectRatio]="fit()"><path [attr.d]="path()" /></svg>
  `,
  styles: `
    :host {
      display: inline-block;
      flex: none;
      width: 16px;
      height: 16px;
      vertical-align: -0.2em;
    }
    :host(.small) {
      width: 14px;
      height: 14px;
    }
    :host(.large) {
      width: 20px;
      height: 20px;
    }
    svg {
      display: block;
      width: 100%;
      height: 100%;
      fill: currentColor;
    }
  `,
  host: { class: 'icon', 'aria-hidden': 'true' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IconComponent {
  readonly icon = input.required<SvgIcon>();

  /** Lets the drawing's empty space above and below be cut off, or the drawing would be scaled down with it. */
  protected readonly fit = computed(() => {
    const [, , width = 0, height = 0] = this.icon().viewBox.split(' ').map(Number);
    return height > width ? 'xMidYMid slice' : null;
  });

  /** Every icon consists of a single path. Reading it is faster than parsing the SVG for each icon of a long page. */
  protected readonly path = computed(() => /d="([^"]*)"/.exec(this.icon().content)?.[1]);
}
