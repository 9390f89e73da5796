/*
 * Simulates presses on a page with two menus and a plain button, and reads from `aria-expanded`
 * which menus are open. The steps build on each other: every press starts from the state that the
 * one before it left.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { WorkflowMenuComponent } from './workflow-menu.component';

@Component({
  template: `
    <orvend-workflow-menu label="First" />
    <orvend-workflow-menu label="Second" />
    <button type="button" (click)="presses.set(presses() + 1)">Elsewhere</button>
  `,
  imports: [WorkflowMenuComponent],
})
class PageWithMenusComponent {
  readonly presses = signal(0);
}

it('a press beside an open menu closes it and does what it says', async () => {
  const fixture = TestBed.createComponent(PageWithMenusComponent);
  const host = fixture.nativeElement as HTMLElement;
  document.body.append(host);
  await fixture.whenStable();
  const press = async (target: Element | null | undefined) => {
    // `click()` alone sends no `pointerdown`, so a press is made of both, in the order in which a
    // browser sends them.
    target?.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
    if (target instanceof HTMLElement) target.click();
    await fixture.whenStable();
  };
  const [first, second, elsewhere] = host.querySelectorAll('button');
  const open = () =>
    [...host.querySelectorAll('[aria-expanded="true"]')].map((menu) => menu.getAttribute('aria-label'));

  await press(first);
  expect([open(), document.querySelector('.cdk-overlay-backdrop')]).toEqual([['First'], null]);
  document.querySelector('.footnote')?.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
  expect(open()).toEqual(['First']);
  await press(second);
  expect(open()).toEqual(['Second']);
  await press(elsewhere);
  // The button's handler ran once, and the focus wasn't handed back to the menu's own button.
  expect([open(), fixture.componentInstance.presses(), document.activeElement === second]).toEqual([[], 1, false]);
  await press(first);
  // If the `pointerdown` already closed the menu, the click after it would open it again.
  await press(first);
  expect(open()).toEqual([]);
});
