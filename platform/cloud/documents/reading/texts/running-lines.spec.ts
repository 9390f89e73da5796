/*
 * Builds small pages with one line each at the head, in the middle and at the foot, and checks
 * which of them count as returning lines. The result is plain text per page, head before foot,
 * with readable marks for the page's number and the last one.
 */
import { expect, it } from 'vitest';
import { joinWords } from '../lines';
import type { Word } from '../lines';
import type { PageContent } from '../pages/page-content';
import { LAST_PAGE, PAGE, runningLines } from './running-lines';
import type { Rule } from '../pages/shapes';

const font = { bold: false, italic: false, family: 'Arial' };

/** Several blanks are white between columns. */
const page = (head: string, foot: string): PageContent => {
  const lines = [head, 'The text of this page', foot].map((line, index) =>
    line.split(' ').flatMap((text, order): Word[] => {
      // A second blank leaves an empty piece that still takes up its 33 points, so the gap grows
      // from 3 to 36.
      const x0 = 50 + order * 33;
      // At a height of 800 the edges end at 96 and 704, which leaves out the line at 400.
      const y0 = [20, 400, 780][index] ?? 0;
      return text ? [{ text, x0, x1: x0 + 30, y0, y1: y0 + 10, size: 10, font }] : [];
    }),
  );
  return { words: lines.flat(), upright: { height: 800 }, across: [] as Rule[] } as PageContent;
};

const running = (...pages: readonly (readonly [head: string, foot: string])[]): string[][] =>
  runningLines(pages.map((each) => page(...each))).map(({ head, foot }) =>
    [...head, ...foot].map(({ counted }) => joinWords(counted).replace(PAGE, '(page)').replace(LAST_PAGE, '(last)')),
  );

it('takes for the page’s number only what counts up from page to page', () => {
  expect(
    running(['Ticket #5512', 'Page 1 of 3'], ['Ticket #5512', 'Page 2 of 3'], ['Ticket #5512', 'Page 3 of 3']),
  ).toEqual([1, 2, 3].map(() => ['Ticket #5512', 'Page (page) of (last)']));
  // 7 − 0, 8 − 1 and 9 − 2 agree; the 2 in the head gives 2, 1 and 0.
  expect(
    running(['Part 2: General terms', '7'], ['Part 2: General terms', '8'], ['Part 2: General terms', '9']),
  ).toEqual([1, 2, 3].map(() => ['Part 2: General terms', '(page)']));
});

it('leaves all other numbers of a foot as they are', () => {
  const feet = [1, 2, 3, 4].map((page) => ['Form 002', `Page ${page} · 4 March 2026`] as const);
  expect(running(...feet)).toEqual(feet.map(() => ['Form 002', 'Page (page) · 4 March 2026']));
  const tests = [1, 2, 3, 4].map((page) => ['x', `${page} Физика 4 класс`] as const);
  expect(running(...tests)).toEqual(tests.map(() => ['x', '(page) Физика 4 класс']));
  // A zero in front keeps digits from being counted, so these feet are just two different texts.
  expect(running(['x', 'Sayfa 01 / 02'], ['y', 'Sayfa 02 / 02'])).toEqual([[], []]);
});

// 12 − 0 and 13 − 1 agree too; only “Pier” and “Mole” keep the feet apart.
it('leaves a table its rows, whose amounts and dates end or begin with what counts up by chance', () => {
  expect(running(['Harbour 74452', '12/06/2021 Pier'], ['Quay 24933', '13/06/2021 Mole'])).toEqual([[], []]);
});

it('knows a foot whose first page shows no number', () => {
  expect(running(['x', 'Harbour Office'], ['y', 'Harbour Office 2'])).toEqual([
    ['Harbour Office'],
    ['Harbour Office (page)'],
  ]);
  // A foot without a number matches only one that shows its page's own place: 2 on the second
  // page, not 5512.
  expect(running(['x', 'Order'], ['y', 'Order 5512'])).toEqual([[], []]);
});

it('leaves a list its heads, which stand on each of its pages', () => {
  // The double blanks part the first head into four, one more than a head may have, and the second
  // into three.
  const heads = ['District  Green  Other  Total', 'Harbour Office  Report  2024'] as const;
  expect(heads.map((head) => running([head, 'x'], [head, 'y']))).toEqual([
    [[], []],
    [['Harbour Office Report 2024'], ['Harbour Office Report 2024']],
  ]);
});
