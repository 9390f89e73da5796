/*
 * Opens a real `mat-select` in a small page and checks what presses on its box, its panel, another
 * button and an option do to it. `press` imitates a mouse by sending `pointerdown` before `click`,
 * since the directive uses both: the first notes whether the list was open, the second may close
 * it.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { MatOption, MatSelect } from '@angular/material/select';
import { SelectPressOutsideDirective } from './select-press-outside.directive';

@Component({
  template: `
    <mat-select value="a"><mat-option value="a">A</mat-option><mat-option value="b">B</mat-option></mat-select>
    <button type="button" (click)="presses.set(presses() + 1)">Elsewhere</button>
  `,
  imports: [MatOption, MatSelect, SelectPressOutsideDirective],
})
class PageWithListComponent {
  readonly presses = signal(0);
}

it('a press beside an open list closes it and does what it says', async () => {
  const fixture = TestBed.createComponent(PageWithListComponent);
  const host = fixture.nativeElement as HTMLElement;
  document.body.append(host);
  await fixture.whenStable();
  const isOpen = () => host.querySelector('mat-select')?.getAttribute('aria-expanded') === 'true';
  const press = async (selector: string) => {
    const target = document.querySelector<HTMLElement>(selector);
    // Has to bubble, so that a press on the inner box reaches the `pointerdown` handler on
    // `mat-select`.
    target?.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
    target?.click();
    await fixture.whenStable();
    return isOpen();
  };
  const BOX = '.mat-mdc-select-trigger';
  expect([await press(BOX), await press(BOX), await press(BOX)]).toEqual([true, false, true]);
  // The panel counts as inside, although it is drawn apart from the box.
  expect(await press('.mat-mdc-select-panel')).toBe(true);
  // One press both closes the list and is counted by the button.
  expect([await press('button'), fixture.componentInstance.presses()]).toEqual([false, 1]);
  expect([await press(BOX), await press('mat-option:last-of-type')]).toEqual([true, false]);
  expect(host.querySelector('mat-select')?.textContent).toContain('B');
});
