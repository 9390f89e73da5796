/*
 * Sends presses with a chosen click count to two buttons and checks which of them hear a click.
 */
import { expect, it } from 'vitest';
import { keepDoubleClicksTogether } from './double-clicks';

it('lets the second press of a double click reach nothing but what the first one hit', () => {
  const clicked: string[] = [];
  const button = (name: string) => {
    const element = document.body.appendChild(document.createElement('button'));
    element.append(document.createElement('span'));
    element.addEventListener('click', () => clicked.push(name));
    return element;
  };
  const press = (element: Element, detail: number) => {
    for (const type of ['mousedown', 'click']) {
      element.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
    }
  };
  keepDoubleClicksTogether(document);
  const more = button('more');
  const remove = button('remove');

  press(more, 1);
  // Hits the span inside the button, which still counts as the same target.
  press(more.firstElementChild ?? more, 2);
  press(remove, 3);
  // No mousedown precedes this click, so the stray mark of the third press still stands; a
  // `detail` of 0 lets it through.
  remove.click();
  press(remove, 1);
  expect(clicked).toEqual(['more', 'more', 'remove', 'remove']);
});
