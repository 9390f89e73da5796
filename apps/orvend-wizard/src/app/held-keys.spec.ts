/*
 * Checks with synthetic key events that repeated Enter is swallowed before elements or shortcuts
 * hear it, unless Shift is held.
 */
import { TestBed } from '@angular/core/testing';
import { KeyboardShortcutsService } from '@orvend/shared-utils';
import { expect, it, vi } from 'vitest';
import { pressOnceWhileHeld } from './held-keys';

it('lets Enter that is held break lines, but press no second button and confirm no box that the first press opened', () => {
  pressOnceWhileHeld(document);
  const counts = (name: string, more: KeyboardEventInit) => {
    const element = document.body.appendChild(document.createElement(name));
    const hear = vi.fn();
    element.addEventListener('keydown', hear);
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...more });
    // True needs both: no handler prevented the default, and the element's own listener heard the
    // key.
    return element.dispatchEvent(event) && hear.mock.calls.length === 1;
  };
  expect(counts('button', {})).toBe(true);
  expect(counts('button', { repeat: true })).toBe(false);
  expect(counts('input', { repeat: true })).toBe(false);
  expect(counts('textarea', { repeat: true, shiftKey: true })).toBe(true);
});

it('lets Ctrl+Enter that is held run a workflow once', () => {
  // Has to precede the injection of the shortcuts service: listeners on the same node run in the
  // order they were added, and stopping reaches just the later ones.
  pressOnceWhileHeld(document);
  const run = vi.fn();
  TestBed.inject(KeyboardShortcutsService).shortcuts.subscribe(run);
  for (const repeat of [false, true, true]) {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ctrlKey: true, bubbles: true, repeat }));
  }
  expect(run).toHaveBeenCalledTimes(1);
});
