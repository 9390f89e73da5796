import { expect, it } from 'vitest';
import { joinWords } from './lines';
import type { Word } from './lines';
import type { PageContent } from './page-content';
import { LAST_PAGE, PAGE, runningLines } from './running-lines';
import type { Rule } from './shapes';

const font = { bold: false, italic: false, family: 'Arial' };

/** Several blanks are white between columns. */
const page = (head: string, foot: string): PageContent => {
  const lines = [head, 'The text of this page', foot].map((line, index) =>
    line.split(' ').flatMap((text, order): Word[] => {
      const [x0, y0] = [50 + order * 33, [20, 400, 780][index] ?? 0];
      return text ? [{ text, x0, x1: x0 + 30, y0, y1: y0 + 10, size: 10, order, font }] : [];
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
  expect(
    running(['Part 2: General terms', '7'], ['Part 2: General terms', '8'], ['Part 2: General terms', '9']),
  ).toEqual([1, 2, 3].map(() => ['Part 2: General terms', '(page)']));
});

it('knows the head of a chapter by the number beside it', () => {
  expect(running(['Harbour 12', 'x'], ['13 Quay', 'y'], ['Islands 14', 'z'])).toEqual([
    ['Harbour (page)'],
    ['(page) Quay'],
    ['Islands (page)'],
  ]);
});

it('leaves a table its rows, whose amounts and dates end or begin with what counts up by chance', () => {
  expect(running(['Harbour 74452', '12/06/2021 Pier'], ['Quay 24933', '13/06/2021 Mole'])).toEqual([[], []]);
  const pages = ['Harbour 12', 'Quay 13'].map((row, index) => {
    const [first, second] = [page(row, 'x'), page(['Pier 40', 'Mole 7'][index] ?? '', 'x')];
    const below = second.words.filter(({ y0 }) => y0 < 100).map((word) => ({ ...word, y0: 31, y1: 41 }));
    return { ...first, words: [...first.words, ...below] };
  });
  expect(runningLines(pages).map(({ head }) => head)).toEqual([[], []]);
});

it('leaves a note its small number, which counts up as well', () => {
  const notes = ['1 Harbour', '2 Quay', '3 Islands'].map((note) => page('x', note));
  const small = notes.map((each) => ({
    ...each,
    words: each.words.map((word) => (/\d/.test(word.text) ? { ...word, size: 6 } : word)),
  }));
  expect([notes, small].map((pages) => runningLines(pages).map(({ number }) => number))).toEqual([
    [1, 2, 3],
    [undefined, undefined, undefined],
  ]);
});

it('knows a foot whose first page shows no number', () => {
  expect(running(['x', 'Harbour Office'], ['y', 'Harbour Office 2'])).toEqual([
    ['Harbour Office'],
    ['Harbour Office (page)'],
  ]);
  expect(running(['x', 'Order'], ['y', 'Order 5512'])).toEqual([[], []]);
});

it('leaves a list its heads, which stand on each of its pages', () => {
  const heads = ['District  Green  Other  Total', 'Harbour Office  Report  2024'] as const;
  expect(heads.map((head) => running([head, 'x'], [head, 'y']))).toEqual([
    [[], []],
    [['Harbour Office Report 2024'], ['Harbour Office Report 2024']],
  ]);
  const pages = ['x', 'y'].map((foot) => {
    const [first, second] = [page('Licence  Premises', foot), page(heads[0], foot)];
    const below = second.words.filter(({ y0 }) => y0 < 100).map((word) => ({ ...word, y0: 32, y1: 42 }));
    return { ...first, words: [...first.words, ...below] };
  });
  expect(runningLines(pages).map(({ head }) => head)).toEqual([[], []]);
});

it('leaves a title its first line, which stands on each page, where the next one differs', () => {
  const pages = ['by region', 'by size'].map((rest) => {
    const [first, second] = [page('Table 10 Graduates', 'x'), page(rest, 'x')];
    const below = second.words.filter(({ y0 }) => y0 < 100).map((word) => ({ ...word, y0: 31, y1: 41 }));
    return { ...first, words: [...first.words, ...below] };
  });
  expect(runningLines(pages).map(({ head }) => head)).toEqual([[], []]);
});

it('keeps the lines between and right below those of a letterhead with them, but not one further down', () => {
  const drawn = [35, 60, 80].map((at) => ({
    from: 50,
    to: 500,
    at,
    thickness: 1,
    color: '000000',
    objects: [],
  }));
  const pages = ['x', 'y'].map((foot) => {
    const [name, address] = [page('Harbour Office', foot), page('12 Quay Road', foot)];
    const second = address.words.filter(({ y0 }) => y0 < 100).map((word) => ({ ...word, y0: 40, y1: 50 }));
    return { ...name, words: [...name.words, ...second], across: drawn };
  });
  expect(runningLines(pages).map(({ rules }) => rules)).toEqual([drawn.slice(0, 2), drawn.slice(0, 2)]);
});
