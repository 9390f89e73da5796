import { expect, it } from 'vitest';
import type { Word } from '../lines';
import { withWholeNumbers } from './whole-numbers';

const font = { bold: false, italic: false, family: 'Arial' };

/** One line, whose words stand a blank apart; “|” stands for the white between two columns. */
const line = (text: string, y: number): Word[] => {
  let x1 = 0;
  return text.split(' ').flatMap((word) => {
    // Letters are 5 wide and a blank 3, less than the 4 allowed within a number at size 10; “|”
    // adds 10, so 12 and 345,00 stand 13 apart.
    const x0 = x1 + (word === '|' ? 10 : 3);
    x1 = x0 + (word === '|' ? 0 : word.length * 5);
    return word === '|' ? [] : { text: word, x0, x1, y0: y, y1: y + 10, size: 10, font, isSpaced: true };
  });
};

const textsOf = (...lines: readonly string[]): string[] =>
  withWholeNumbers([lines.flatMap((text, index) => line(text, index * 12))])
    .flat()
    .map(({ text }) => text.replace('\u00A0', '_'));

it.each([
  [
    'a document that parts its thousands with blanks',
    ['Sum 1 234,50 €', '12 | 345,00'],
    ['Sum', '1_234,50', '€', '12', '345,00'],
  ],
  ['a document with another habit', ['2 735.30', '1,470.60'], ['2', '735.30', '1,470.60']],
  ['a document that parts no thousands', ['2 735.30', '1470.60'], ['2', '735.30', '1470.60']],
  ['a phone number', ['0117 496 0123'], ['0117', '496', '0123']],
] as const)('joins the blocks of a number only as %s does', (_, lines, words) => {
  expect(textsOf(...lines)).toEqual(words);
});

it('joins them in a scan where one blank was overlooked', () => {
  const words = ['2 735.30', '1470.60'].flatMap((text, index) => line(text, index * 12));
  // Among read words 1470.60 is no proof of another habit; the same texts without that flag stay
  // apart above.
  const [joined] = withWholeNumbers([words.map((word) => ({ ...word, isRead: true }))]).flat();
  expect(joined?.text).toBe('2\u00A0735.30');
});
