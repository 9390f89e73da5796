import { DOCUMENT, DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import type { OnInit } from '@angular/core';
import { MatMenu, MatMenuTrigger } from '@angular/material/menu';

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

  constructor() {
    const stop = () => this.document.removeEventListener('pointerdown', this.onPress, true);
    this.trigger.menuOpened.subscribe(() => this.document.addEventListener('pointerdown', this.onPress, true));
    this.trigger.menuClosed.subscribe(stop);
    inject(DestroyRef).onDestroy(stop);
  }

  ngOnInit(): void {
    if (this.trigger.menu instanceof MatMenu) this.trigger.menu.hasBackdrop = false;
  }

  private readonly onPress = ({ target }: Event): void => {
    const { trigger } = this;
    const panel = this.document.getElementById(trigger.menu?.panelId ?? '');
    if (!(target instanceof Node) || this.button.contains(target) || panel?.contains(target)) return;
    // The focus goes to what was pressed.
    trigger.restoreFocus = false;
    trigger.closeMenu();
    trigger.restoreFocus = true;
  };
}
