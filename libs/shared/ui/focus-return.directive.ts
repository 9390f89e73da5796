import { DOCUMENT, DestroyRef, Directive, ElementRef, inject } from '@angular/core';

/** When the element disappears with the focus in it, the focus returns to where it was, or else to the main area. */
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
      // The element may be removed already, or may still be fading out.
      if (!this.host.contains(activeElement) && !(this.hasFocus && activeElement === body)) return;
      const before = this.cameFrom instanceof HTMLElement && this.cameFrom.isConnected ? this.cameFrom : null;
      (before ?? this.document.querySelector('main'))?.focus();
    });
  }

  protected onFocusIn({ relatedTarget }: FocusEvent): void {
    if (!this.isInside(relatedTarget)) this.cameFrom = relatedTarget;
    this.hasFocus = true;
  }

  /** Without a `relatedTarget` the focus may be lost only because the focused element was removed. */
  protected onFocusOut({ relatedTarget }: FocusEvent): void {
    if (relatedTarget && !this.isInside(relatedTarget)) this.hasFocus = false;
  }

  private isInside(target: EventTarget | null): boolean {
    return target instanceof Node && this.host.contains(target);
  }
}
