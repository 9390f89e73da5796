/*
 * Checks which gaps between words part a line into cells, by sending made-up words through linesOf
 * and joining the words of each part again.
 */
import { expect, it } from 'vitest';
import { joinWords, linesOf } from './lines';

const font = { bold: false, italic: false, family: 'Arial' };

/** Words on one line, each 20 points wide, with these gaps before them. */
const line = (...words: readonly (readonly [text: string, gap: number])[]) => {
  let x1 = 0;
  return words.map(([text, gap]) => {
    const x0 = x1 + gap;
    x1 = x0 + 20;
    // At size 10 a gap of 3 is 0.3 of the letters' size, and one of 12 is 1.2.
    return { text, x0, x1, y0: 0, y1: 10, size: 10, font };
  });
};

it.each([
  [
    [
      ['1', 0],
      ['850', 3],
    ],
    ['1 850'],
  ],
  [
    [
      ['Hours', 0],
      ['worked', 6],
      ['Rate', 12],
    ],
    ['Hours worked', 'Rate'],
  ],
] as const)('%j are the cells %j', (words, cells) => {
  const parts = linesOf(line(...words)).flatMap((found) => found.parts);
  expect(parts.map((part) => joinWords(part.words))).toEqual(cells);
});
