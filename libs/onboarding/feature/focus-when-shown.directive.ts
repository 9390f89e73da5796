import { Directive, ElementRef, afterNextRender, inject } from '@angular/core';

/** On a step's main button, so that Enter continues: the button pressed before is gone, and the focus with it. */
@Directive({ selector: '[orvendFocusWhenShown]' })
export class FocusWhenShownDirective {
  constructor() {
    const { nativeElement } = inject<ElementRef<HTMLElement>>(ElementRef);
    afterNextRender(() => nativeElement.focus());
  }
}
