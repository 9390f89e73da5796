/*
 * Checks on one made-up row of letters how overlapping words share them, comparing only left and
 * right sides.
 */
import { expect, it } from 'vitest';
import { withOwnLetters } from './own-letters';

/**
 * A height of 20 lets words overlap by 6 before their letters are shared out.
 */
const area = (x0: number, x1: number) => ({ x0, x1, y0: 0, y1: 20 });

it('gives each letter to the narrowest word around it, where one is stretched over the next', () => {
  const word = (text: string, x0: number, x1: number, line = '1') => ({ ...area(x0, x1), text, confidence: 90, line });
  const spots = [0, 20, 40, 70, 90, 110, 140].map((x) => ({ ...area(x, x + 18), dots: 100 }));
  const read = [word('own', 0, 128), word('Ada', 77, 121), word('B', 139, 159), word('Ada', 77, 121, '2')];
  const sides = withOwnLetters(read, spots).map(({ x0, x1 }) => [x0, x1]);
  expect(sides).toEqual([[0, 58], [70, 128], [139, 159], [77, 121]]); // prettier-ignore
});
