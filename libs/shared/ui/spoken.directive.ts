import { LiveAnnouncer } from '@angular/cdk/a11y';
import { Directive, ElementRef, afterNextRender, inject } from '@angular/core';

/** Has screen readers say the element's text when it appears: they don't hear a live region that is new itself. */
@Directive({ selector: '[orvendSpoken]' })
export class SpokenDirective {
  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    const announcer = inject(LiveAnnouncer);
    afterNextRender(() => void announcer.announce(nativeElement.textContent));
  }
}
