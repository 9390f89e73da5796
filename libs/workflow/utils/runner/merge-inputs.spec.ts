import { expect, it } from 'vitest';
import { sortMergeInputs } from './merge-inputs';

const sorted = (names: readonly string[], order: string | undefined) =>
  sortMergeInputs(
    names.map((name) => ({ name })),
    order,
  ).map(({ name }) => name);

it.each([
  ['asc', ['a.pdf', 'B.pdf', 'Scan 10.pdf', 'Scan 2.pdf']],
  ['natural', ['a.pdf', 'B.pdf', 'Scan 2.pdf', 'Scan 10.pdf']],
  ['desc', ['Scan 2.pdf', 'Scan 10.pdf', 'B.pdf', 'a.pdf']],
  [undefined, ['a.pdf', 'B.pdf', 'Scan 10.pdf', 'Scan 2.pdf']],
])('sorts by name: %s', (order, names) => {
  expect(sorted(names.toReversed(), order)).toEqual(names);
});

it.each(['asc', 'natural', 'desc'])('puts results behind the one whose name was taken: %s', (order) => {
  const names = ['merged.pdf', 'merged (2).pdf', 'merged (3).pdf', 'merged (10).pdf'];
  expect(sorted(names.toReversed(), order)).toEqual(names);
});

it.each(['asc', 'natural'])('puts the parts of a book in their order: %s', (order) => {
  const names = ['Book.pdf', 'Book_part1.pdf', 'Book_part2.pdf', 'Book_part10.pdf', 'Book_part10 (2).pdf', 'Books.pdf'];
  expect(sorted(names.toReversed(), order)).toEqual(names);
});
