/*
 * Builds a page of a hundred equal words with their letters, lines and a grey scan, and checks
 * whether useOfPage has it written anew, hidden or called doubtful. Each case states only what
 * differs from the defaults in page.
 */
import { expect, it } from 'vitest';
import type { Area } from '../area';
import { useOfPage } from './readable-page';

const SIDE = 1200;
const boxAt = (x0: number, y0: number, width: number, height: number): Area => ({
  ...{ x0, y0, x1: x0 + width, y1: y0 + height },
});
/** A page of words with four letters each, of which the last may reach lower; so many of every ten are doubtful. */
const page = { doubtful: 0, lines: [] as Area[], ground: boxAt(0, 0, 0, 0), text: 'word', last: 30 };

// The fraction's last figure ends 8 lower than the others, more than the 6 that a fifth of the
// height 30 allows. Five upright lines are one more than a text may have.
it.for([
  ['text is written anew', {}, 'Anew'],
  ['what can’t be read for certain stays a picture', { doubtful: 1 }, 'Hidden'],
  ['nobody counts on its words where much can’t', { doubtful: 3 }, 'Doubtful'],
  ['a dash is one, however doubtful', { doubtful: 1, text: '—' }, 'Anew'],
  ['a fraction can’t be read', { text: '1641', last: 38 }, 'Hidden'],
  ['the number of a note can’t be read', { text: 'end.?' }, 'Hidden'],
  ['the number behind “No.” is none of a note', { text: 'No.5' }, 'Anew'],
  ['the number behind “Art.” is none of a note', { text: 'Art.5' }, 'Anew'],
  ['a line below a text is no form', { lines: [boxAt(100, 300, 900, 3)] }, 'Anew'],
  ['boxes are one', { lines: [0, 1, 2, 3, 4].map((at) => boxAt(200 * at + 100, 100, 3, 600)) }, 'Hidden'],
  ['a text on a coloured ground stays a picture', { ground: boxAt(200, 200, 700, 400) }, 'Hidden'],
] as const)('%s', ([, changes, expected]) => {
  const { doubtful, lines, ground, text, last } = { ...page, ...changes };
  // Doubt goes by column: 1 makes 10 of the 100 words doubtful and leaves a share of 0.9, above
  // 0.82, while 3 leaves only 0.7.
  const words = Array.from({ length: 100 }, (_, index) => ({
    ...boxAt(150 + 100 * (index % 10), 150 + 80 * Math.floor(index / 10), 80, 30),
    ...{ text, line: String(Math.floor(index / 10)), confidence: index % 10 < doubtful ? 50 : 95 },
  }));
  const spots = words.flatMap(({ x0, y0 }) =>
    [0, 20, 40, 60].map((x) => ({ ...boxAt(x0 + x, y0, 16, x === 60 ? last : 30), dots: 200 })),
  );
  const data = Buffer.alloc(SIDE * SIDE, 250);
  // The default ground has no height, so nothing is darkened. Otherwise 200 lies beside 250, below
  // the 235 that count as the same paper.
  for (let y = ground.y0; y < ground.y1; y += 1) data.fill(200, y * SIDE + ground.x0, y * SIDE + ground.x1);
  const scan = { data, width: SIDE, height: SIDE, stride: SIDE, channels: 1 } as const;
  expect(useOfPage(words, spots, lines, scan)).toBe(expected);
});
