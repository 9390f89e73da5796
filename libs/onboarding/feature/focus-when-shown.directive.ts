import { Directive, ElementRef, afterNextRender, inject } from '@angular/core';

/** Focuses the main button of a new step, so that Enter continues: the previously focused button is gone. */
@Directive({ selector: '[orvendFocusWhenShown]' })
export class FocusWhenShownDirective {
  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    afterNextRender(() => nativeElement.focus());
  }
}
