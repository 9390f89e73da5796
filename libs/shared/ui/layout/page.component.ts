import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, afterNextRender, input, viewChild } from '@angular/core';
import type { ListPlace } from './list-place';

/**
 * A page below the window's top, in one of two kinds:
 *
 * - "column": one centred column, as wide as a line can be read. With the class "footed" its last piece stands at the foot.
 * - "list": full width under a head that stays.
 *
 * Slots: `orvend-page-header` (in place of a heading); for lists `pageActions` (at the end of the heading's row) and
 * `pageTabs` (under it); and the content, whose parts it spaces.
 */
@Component({
  selector: 'orvend-page',
  template: `
    <ng-content select="orvend-page-header" />
    @if (kind() === 'list') {
      <header>
        <div class="title">
          <h1>{{ heading() }}</h1>
          <ng-content select="[pageActions]" />
        </div>
        <ng-content select="[pageTabs]" />
      </header>
    }
    <div #scroller class="scroller" (scroll)="onScroll()">
      <div class="content">
        @if (heading() && kind() !== 'list') {
          <h1>{{ heading() }}</h1>
        }
        <ng-content />
      </div>
    </div>
  `,
  styleUrl: './page.component.scss',
  host: { '[attr.data-kind]': 'kind()', '[class.headed]': "!!heading() && kind() !== 'list'" },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageComponent {
  readonly kind = input.required<'column' | 'list'>();
  readonly heading = input('');
  /** Where the person left the list. */
  readonly place = input<ListPlace>();

  private readonly scroller = viewChild.required<ElementRef<HTMLElement>>('scroller');

  constructor() {
    afterNextRender(() => {
      const place = this.place();
      if (place) this.scroller().nativeElement.scrollTop = place.scrollTop;
    });
  }

  protected onScroll(): void {
    const place = this.place();
    if (place) place.scrollTop = this.scroller().nativeElement.scrollTop;
  }
}
