import { expect, it } from 'vitest';
import { pressOnceWhileHeld } from './held-keys';

it('lets a held key write on, but press no second button', () => {
  pressOnceWhileHeld(document);
  const isPressed = (name: string, repeat: boolean) => {
    const element = document.body.appendChild(document.createElement(name));
    const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, repeat });
    return element.dispatchEvent(event);
  };
  expect([isPressed('button', false), isPressed('button', true), isPressed('textarea', true)]).toEqual([
    true,
    false,
    true,
  ]);
});
