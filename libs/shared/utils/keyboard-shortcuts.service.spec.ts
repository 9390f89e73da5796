/*
 * Dispatches key presses and checks which of them the window-wide shortcut service takes. Actions
 * land in `raised`, while the result of `press` tells whether the browser would still act on the
 * key. Markup in the body plays the fields and overlays; it is removed after each test, because
 * the service searches the whole document for open overlays.
 */
import { TestBed } from '@angular/core/testing';
import { KeyboardShortcutsService } from './keyboard-shortcuts.service';

describe('KeyboardShortcutsService', () => {
  let raised: string[];

  beforeEach(() => {
    raised = [];
    // Injecting creates the service, whose constructor adds the key listener; without it no press
    // would be noticed.
    TestBed.inject(KeyboardShortcutsService).shortcuts.subscribe((action) => raised.push(action));
  });

  afterEach(() => document.body.replaceChildren());

  /** Presses a key; returns whether its default action still happens. */
  function press(key: string, modifiers: KeyboardEventInit = {}, target: HTMLElement = document.body): boolean {
    return target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...modifiers }));
  }

  function add(markup: string): HTMLElement {
    document.body.innerHTML = markup;
    return document.body.querySelector<HTMLElement>('[data-target]')!;
  }

  it('takes its two shortcuts and leaves every other key alone', () => {
    expect(press('Escape')).toBe(false);
    expect(press('Enter', { ctrlKey: true })).toBe(false);
    expect(press('Enter', { metaKey: true })).toBe(false);
    expect(raised).toEqual(['deselect', 'run', 'run']);

    expect(press('Enter')).toBe(true);
    // Modifiers must match exactly, so an extra Shift or Ctrl makes it a different key press.
    expect(press('Enter', { ctrlKey: true, shiftKey: true })).toBe(true);
    expect(press('Escape', { ctrlKey: true })).toBe(true);
    expect(press('s', { ctrlKey: true })).toBe(true);
    expect(raised).toHaveLength(3);
  });

  it.each([
    '<input data-target>',
    '<textarea data-target></textarea>',
    '<select data-target></select>',
    '<div contenteditable="true"><b data-target>word</b></div>',
  ])('stands down in %s', (markup) => {
    expect(press('Enter', { ctrlKey: true }, add(markup))).toBe(true);
    expect(press('Escape', {}, add(markup))).toBe(true);
    expect(raised).toEqual([]);
  });

  it.each([
    ['a dialog', '<div class="cdk-overlay-container"><div role="dialog" data-target></div></div>'],
    ['a popover', '<div class="popover" data-target></div>'],
  ])('stands down while %s is on screen', (_, markup) => {
    const overlay = add(markup);
    const rects = vi.spyOn(overlay, 'getClientRects').mockReturnValue([new DOMRect()] as unknown as DOMRectList);
    press('Escape');
    expect(raised).toEqual([]);

    // The element is still in the document, but with neither a rectangle nor an offset parent it
    // counts as closed.
    rects.mockReturnValue([] as unknown as DOMRectList);
    press('Escape');
    expect(raised).toEqual(['deselect']);
  });

  it('leaves a key alone that closes a dialog, and takes one that hides a tooltip as well', () => {
    const overlay = add('<div class="cdk-overlay-container"><div role="dialog" data-target></div></div>');
    vi.spyOn(overlay, 'getClientRects').mockReturnValue([new DOMRect()] as unknown as DOMRectList);
    // Runs after the service's capturing listener on the document, which therefore still finds the
    // dialog that this key removes.
    document.body.addEventListener('keydown', () => overlay.remove(), { once: true });
    press('Escape');
    expect(raised).toEqual([]);

    // Stopping the event at the body comes too late to hide it from the capturing listener.
    document.body.addEventListener('keydown', (event) => event.stopPropagation(), { once: true });
    press('Escape');
    expect(raised).toEqual(['deselect']);
  });

  it('ends with the window', () => {
    // Destroying the injector runs the service's `onDestroy` callback, which takes the listener
    // off the document.
    TestBed.resetTestingModule();
    expect(press('Escape')).toBe(true);
    expect(raised).toEqual([]);
  });
});
