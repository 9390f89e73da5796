import { expect, it } from 'vitest';
import type { Word } from '../reading/lines';
import { fittedText } from './fitted-text';

const font = { bold: false, italic: false, family: 'Arial' };

const line = (text: string, x0: number, x1: number, y = 0) => {
  const word: Word = { text, x0, x1, y0: y, y1: y + 10, size: 10, font };
  return { x0, x1, y0: y, y1: y + 10, words: [word] };
};

it('ends a short line with a break rather than to spread its letters', () => {
  const lines = [line('Supply/', 0, 36), line('Usage', 3, 31, 12), line('6.6', 10, 24, 24)];
  const { words } = fittedText({ lines, align: 'center' }, { right: 48, isFixed: true });
  expect(Math.max(...words.map(({ spacing = 0 }) => spacing))).toBeLessThan(0.6);
  expect(words.at(-1)?.isBroken).toBe(true);
});
