/*
 * Checks the order in which documents are merged, for the three order names and for none given. A
 * row lists names as they should end up, and the sorted objects are reduced to their names for the
 * comparison.
 */
import { expect, it } from 'vitest';
import { sortMergeInputs } from './merge-inputs';

const sorted = (names: readonly string[], order: string | undefined) =>
  sortMergeInputs(
    names.map((name) => ({ name })),
    order,
  ).map(({ name }) => name);

const REPORTS = ['Report.pdf', 'Report (2022).pdf', 'Report (2023).pdf', 'Report (2024).pdf'];

it.each([
  ['asc', ['a.pdf', 'B.pdf', 'Scan 10.pdf', 'Scan 2.pdf']],
  ['natural', ['a.pdf', 'B.pdf', 'Scan 2.pdf', 'Scan 10.pdf']],
  ['desc', ['Scan 2.pdf', 'Scan 10.pdf', 'B.pdf', 'a.pdf']],
  [undefined, ['a.pdf', 'B.pdf', 'Scan 10.pdf', 'Scan 2.pdf']],
  ['asc', REPORTS],
  ['natural', REPORTS],
  ['desc', REPORTS.toReversed()],
  ['asc', ['Book_part1.pdf', 'Book_part10.pdf', 'Book_part2.pdf', 'Books.odd', 'Books.pdf']],
  ['natural', ['Book_part1.pdf', 'Book_part2.pdf', 'Book_part10.pdf', 'Books.odd', 'Books.pdf']],
])('sorts by name: %s, %j', (order, names) => {
  // Reversed input shows that the comparison moves the names, and sorted input that it leaves a
  // right order alone.
  expect(sorted(names.toReversed(), order)).toEqual(names);
  expect(sorted(names, order)).toEqual(names);
});
