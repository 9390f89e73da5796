import { DOCUMENT, DestroyRef, Directive, ElementRef, inject } from '@angular/core';

/** What goes with the focus in it gives the focus back to where it came from, or else to the main area. */
@Directive({
  selector: '[orvendFocusReturn]',
  host: { '(focusin)': 'onFocusIn($event)', '(focusout)': 'onFocusOut($event)' },
})
export class FocusReturnDirective {
  private readonly document = inject(DOCUMENT);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private cameFrom: EventTarget | null = null;
  private hasFocus = false;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      const { activeElement, body } = this.document;
      // It may already be out of the page, or still be fading.
      if (!this.host.contains(activeElement) && !(this.hasFocus && activeElement === body)) return;
      const before = this.cameFrom instanceof HTMLElement && this.cameFrom.isConnected ? this.cameFrom : null;
      (before ?? this.document.querySelector('main'))?.focus();
    });
  }

  protected onFocusIn({ relatedTarget }: FocusEvent): void {
    if (!this.isInside(relatedTarget)) this.cameFrom = relatedTarget;
    this.hasFocus = true;
  }

  /** Without a next element it only went because the focused one did. */
  protected onFocusOut({ relatedTarget }: FocusEvent): void {
    if (relatedTarget && !this.isInside(relatedTarget)) this.hasFocus = false;
  }

  private isInside(target: EventTarget | null): boolean {
    return target instanceof Node && this.host.contains(target);
  }
}
