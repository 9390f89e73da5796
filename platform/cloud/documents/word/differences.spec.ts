import { expect, it } from 'vitest';
import type { Word } from '../reading/lines';
import { lostWords, movedWords, seenWords } from './differences';

const font = { bold: false, italic: false, family: 'Arial' };

/** Words of one line, of which one may hang below it. */
const line = (text: string, { x = 0, base = 100, hanging = '' } = {}): Word[] => {
  let end = x;
  return text.split(' ').map((text) => {
    const x0 = end;
    const own = text === hanging ? base + 3 : base;
    end = x0 + 5 * text.length + 4;
    return { text, x0, x1: end - 4, y0: own - 9, y1: own + 2, base: own, size: 10, font };
  });
};

it.each([
  ['a line that stands a little lower as a whole', line('eine gute Idee', { base: 104 }), []],
  ['a word that hangs below its line', line('eine gute Idee', { hanging: 'gute' }), ['eine', 'gute', 'Idee']],
  ['words over each other', [...line('eine gute'), ...line('Idee', { x: 30 })], ['gute', 'Idee']],
  ['a word that isn’t there', line('eine gute'), ['Idee']],
  ['a word that is parted', line('eine gu te Idee').map((word) => ({ ...word, x0: word.x0 - 2 })), []],
])('sees in a print %s', (_, print, moved) => {
  expect(movedWords(line('eine gute Idee'), seenWords(print), 6).map(({ text }) => text)).toEqual(moved);
});

it('misses no word that flowed into another line or was parted there, but each that is gone or torn', () => {
  const page = [...line('The harbour'), ...line('was open', { base: 112 })];
  const print = [...line('The har-'), ...line('bour was', { base: 112 }), ...line('open', { base: 124 })];
  expect(lostWords(page, seenWords(print))).toEqual([]);
  const torn = [...line('The harbour was', { hanging: 'harbour' })];
  expect(lostWords(page, seenWords(torn)).map(({ text }) => text)).toEqual(['The', 'harbour', 'was', 'open']);
});
