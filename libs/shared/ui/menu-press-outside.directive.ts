import { DOCUMENT, DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import type { OnInit } from '@angular/core';
import { MatMenu, MatMenuTrigger } from '@angular/material/menu';
import { watchPressesOutside } from './press-outside';

/**
 * A click beside an open menu closes the menu and still reaches its target. By default the menu's backdrop would take
 * the click.
 */
@Directive({
  selector: '[matMenuTriggerFor]',
})
export class MenuPressOutsideDirective implements OnInit {
  private readonly document = inject(DOCUMENT);
  private readonly button = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly trigger = inject(MatMenuTrigger);
  private stop: (() => void) | undefined;

  constructor() {
    const panel = () => this.document.getElementById(this.trigger.menu?.panelId ?? '');
    this.trigger.menuOpened.subscribe(() => {
      this.stop = watchPressesOutside(
        this.document,
        () => [this.button, panel()],
        () => this.close(),
      );
    });
    this.trigger.menuClosed.subscribe(() => this.stop?.());
    inject(DestroyRef).onDestroy(() => this.stop?.());
  }

  ngOnInit(): void {
    if (this.trigger.menu instanceof MatMenu) this.trigger.menu.hasBackdrop = false;
  }

  private close(): void {
    // The focus goes to what was pressed.
    this.trigger.restoreFocus = false;
    this.trigger.closeMenu();
    this.trigger.restoreFocus = true;
  }
}
