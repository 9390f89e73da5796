import { expect, it, vi } from 'vitest';
import { pressOnceWhileHeld } from './held-keys';

it('lets Enter that is held break lines, but press no second button and confirm no box that the first press opened', () => {
  pressOnceWhileHeld(document);
  const counts = (name: string, more: KeyboardEventInit) => {
    const element = document.body.appendChild(document.createElement(name));
    const hear = vi.fn();
    element.addEventListener('keydown', hear);
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...more });
    return element.dispatchEvent(event) && hear.mock.calls.length === 1;
  };
  expect(counts('button', {})).toBe(true);
  expect(counts('button', { repeat: true })).toBe(false);
  expect(counts('input', { repeat: true })).toBe(false);
  expect(counts('textarea', { repeat: true, shiftKey: true })).toBe(true);
});
