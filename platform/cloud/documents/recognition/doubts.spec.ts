/*
 * Runs made-up words and spots through the two steps in their order: withDoubts lowers trust in
 * numbers beside something unread, then marked turns doubt into question marks. Only the resulting
 * texts are compared.
 */
import { expect, it } from 'vitest';
import { marked, withDoubts } from './doubts';

/** On one line, of letters as high as its words. */
const areaAt = (x0: number, x1: number) => ({ x0, x1, y0: 100, y1: 130 });
const word = (text: string, x0: number, x1: number, confidence = 95) => ({
  ...{ ...areaAt(x0, x1), text, confidence, line: '1' },
});
const spot = (x0: number, x1: number, changes = {}) => ({ ...areaAt(x0, x1), dots: 200, ...changes });

it.for([
  ['a number beside one that nobody could read', [word('24', 300, 340)], [spot(370, 430)], ['24?', '?']],
  ['no number in a frame, or before a column of its own', [word('24', 300, 340)], [spot(280, 360), spot(500, 560, { y0: 200, y1: 230 })], ['24']], // prettier-ignore
  ['what was hardly read, and what wasn’t', [word('Vatnalie', 300, 420, 50)], [spot(600, 800)], ['Vatnalie?', '?']],
  ['no dust, signature or dash', [word('—', 300, 320, 40)], [spot(600, 605, { y1: 105 }), spot(600, 900, { y0: 20, y1: 140 })], ['—']], // prettier-ignore
] as const)('marks %s', ([, words, spots, expected]) => {
  // Only words of more than two characters show what is level, so "24" alone would get the spot
  // beside it no "?" of its own.
  const name = word('Name:', 100, 200);
  const read = withDoubts([name, ...words], spots);
  expect(marked(read, spots, 'Hidden').map(({ text }) => text)).toEqual(['Name:', ...expected]);
});

it('marks numbers alone where a page’s words are shown or searched', () => {
  const words = [word('Vatnalie', 300, 420, 50), word('24', 500, 540, 50)];
  expect(marked(words, [spot(600, 660)], 'Anew').map(({ text }) => text)).toEqual(['Vatnalie', '24?']);
});
