import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  effect,
  inject,
  input,
  output,
} from '@angular/core';

/**
 * Keeps the room of the rows that a long list hasn't drawn yet, and asks for more of them whenever it comes near the
 * window: drawing a thousand at once would hold the page up. The list's styles say how high a row is: `--row-height`.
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
  readonly count = input.required<number>();
  readonly reached = output();

  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    const options: IntersectionObserverInit & { readonly scrollMargin: string } = { scrollMargin: '800px' };
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) this.reached.emit();
    }, options);
    effect(() => {
      this.count();
      // The observer only reports changes. Observing anew reports at once if this element is still in sight.
      observer.unobserve(nativeElement);
      observer.observe(nativeElement);
    });
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
