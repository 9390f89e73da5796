/*
 * Checks when smaller letters before larger ones count as raised or lowered.
 */
import { expect, it } from 'vitest';
import { withScripts } from './text-lines';

const font = { bold: false, italic: false, family: 'Arial' };

// Beside size 16 on base 37, size 10 must rise by over 3.15 (here 5.5), size 12 by over 2.1 (here
// 1.6).
it.each([
  ['the mark of a note', 10, 31.5, 'super'],
  ['a number in the middle of a line of larger letters', 12, 35.4, undefined],
  ['a lowered number', 10, 38.5, 'sub'],
])('knows %s', (_, size, base, script) => {
  const place = { y0: 20, y1: 40, font };
  const words = [
    { ...place, text: '121', x0: 0, x1: 20, size, base },
    { ...place, text: 'TOTAL', x0: 22, x1: 70, size: 16, base: 37 },
  ];
  expect(withScripts(words)[0]?.script).toBe(script);
});
