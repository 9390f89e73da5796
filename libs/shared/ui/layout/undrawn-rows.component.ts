import { ChangeDetectionStrategy, Component, DestroyRef, ElementRef, effect, inject, input } from '@angular/core';
import type { ListPlace } from './list-place';

/** How near the window undrawn rows have to come, and how far around it rows are then drawn. */
const NEAR_PX = 800;
const DRAWN_PX = 1600;

/**
 * Keeps the room of rows that a long list doesn't draw, and has them drawn when they come near the window: all of some
 * thousand would hold the page up. The list's styles say how high a row is: `--row-height`.
 */
@Component({
  selector: 'orvend-undrawn-rows',
  template: '',
  styles: `
    :host {
      display: block;
      height: calc(var(--count) * var(--row-height));
    }
  `,
  host: { '[style.--count]': 'count()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UndrawnRowsComponent {
  readonly place = input.required<ListPlace>();
  /** Which row of the list is the first of these. */
  readonly first = input.required<number>();
  readonly count = input.required<number>();

  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    const options: IntersectionObserverInit & { readonly scrollMargin: string } = { scrollMargin: `${NEAR_PX}px` };
    const observer = new IntersectionObserver((entries) => {
      const seen = entries.at(-1);
      if (!seen?.isIntersecting) return;
      const { top, height } = seen.boundingClientRect;
      const rowAt = (y: number) => this.first() + Math.floor(((y - top) / height) * this.count());
      this.place().draw(rowAt(-DRAWN_PX), rowAt(window.innerHeight + DRAWN_PX));
    }, options);
    effect(() => {
      this.first();
      this.count();
      // The observer only reports changes. Observing anew reports at once if this element is still in sight.
      observer.unobserve(nativeElement);
      observer.observe(nativeElement);
    });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
