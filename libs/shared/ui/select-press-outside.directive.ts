import { DOCUMENT, DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import { MatSelect } from '@angular/material/select';
import { watchPressesOutside } from './press-outside';

/**
 * A click beside an open drop-down list closes the list and still reaches its target. The global styles keep the list's
 * backdrop from taking the click.
 */
@Directive({
  selector: 'mat-select',
  host: { '(pointerdown)': 'wasOpen = select.panelOpen', '(click)': 'closeAgain($event)' },
})
export class SelectPressOutsideDirective {
  protected readonly select = inject(MatSelect);
  protected wasOpen = false;
  private readonly document = inject(DOCUMENT);

  constructor() {
    const box = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    let stop: (() => void) | undefined;
    this.select.openedChange.subscribe((isOpen) => {
      stop?.();
      const close = () => this.select.close();
      stop = isOpen ? watchPressesOutside(this.document, () => [box, this.list()], close) : undefined;
    });
    inject(DestroyRef).onDestroy(() => stop?.());
  }

  /** A click on the box of an open list, which only opens lists by itself. */
  protected closeAgain({ target }: Event): void {
    if (this.wasOpen && target instanceof Node && !this.list()?.contains(target)) this.select.close();
  }

  private list(): Element | null {
    return this.document.getElementById(`${this.select.id}-panel`);
  }
}
