/*
 * Checks which documents a run still has to do, and how a stored set of them is repaired when
 * read. The first table adds events to three started sources and compares the names left over;
 * index 3 is the merged document, whose end can count for the sources. The last table pairs a
 * stored value with what readUnfinishedFiles makes of it.
 */
import { expect, it } from 'vitest';
import type { NewEvent } from './testing/run-events';
import { ended, failed, nothingToRedact, started, withTimes } from './testing/run-events';
import { readUnfinishedFiles, unfinishedRunFileNames } from './unfinished-files';

const START = started('a.pdf', 'b.pdf', 'c.pdf');
const broken = { success: false, outputPaths: [] };

// The last column lists names without '.pdf', parted by spaces. An empty one means that nothing is
// left.
it.each<[string, NewEvent[], string]>([
  ['came through', [ended(0), ended(1), ended(2)], ''],
  ['had a failure', [ended(0), failed(1), ended(1, broken), ended(2)], 'b'],
  ['was stopped', [ended(0)], 'b c'],
  ['skipped one and left one out', [ended(0, { ...broken, skipped: true }), ended(1, { excluded: true })], 'c'],
  ['found nothing to redact', [ended(0), nothingToRedact(1), ended(1, { success: false }), ended(2)], ''],
  ['found nothing to redact and was stopped', [nothingToRedact(0), ended(1)], 'a c'],
  ['failed after that', [nothingToRedact(0), failed(0), ended(0, broken), ended(1), ended(2)], 'a'],
  ['merged', [ended(3)], ''],
  ['merged without one', [failed(1), ended(3)], 'b'],
  ['merged, and then found nothing to redact', [nothingToRedact(3), ended(3, { success: false })], ''],
  ['merged, and only searched what that made', [ended(3, { ...broken, skipped: true })], ''],
  ['merged what somebody then took out', [ended(3, { excluded: true, outputPaths: [] })], ''],
  ['could not merge', [nothingToRedact(0), failed(3)], 'a b c'],
  ['failed after the merge', [failed(3), ended(3, broken)], 'a b c'],
])('offers what is left of a run that %s', (_, events, left) => {
  const names = unfinishedRunFileNames(withTimes([...START, ...events]), ['/in/a.pdf', '/in/b.pdf', '/in/c.pdf']);
  // Splitting an empty text gives one empty name, which flatMap drops.
  expect(names).toEqual(left.split(' ').flatMap((name) => (name ? `${name}.pdf` : [])));
});

// Without events no document has a recorded name or end, so both paths are left, whichever
// separator they use.
it('names a document that never started by its path', () => {
  expect(unfinishedRunFileNames([], ['/in/two words.pdf', 'C:\\in\\b.pdf'])).toEqual(['two words.pdf', 'b.pdf']);
});

it.each<[unknown, unknown]>([
  [
    { fileNames: ['a', 'b'], count: 7, since: 'later' },
    { fileNames: ['a', 'b'], count: 7, since: 'later' },
  ],
  [
    { fileNames: ['a', 'b'], count: 1 },
    { fileNames: ['a', 'b'], count: 2 },
  ],
  [
    { fileNames: ['a', 3, null], count: 3.9 },
    { fileNames: ['a'], count: 3 },
  ],
  [
    { fileNames: [], count: 'x' },
    { fileNames: [], count: 0 },
  ],
  [
    { fileNames: ['a'], count: 0, dataRows: [3, 5, 'x'] },
    { fileNames: ['a'], count: 2, dataRows: { rows: [3, 5], file: '' } },
  ],
  [
    { fileNames: ['a'], count: 0, dataRows: 'x' },
    { fileNames: ['a'], count: 1 },
  ],
  [{ fileNames: 'a' }, null],
  [{}, null],
  ['a', null],
  [null, null],
  [undefined, null],
])('reads %j as %j', (stored, files) => {
  // toEqual ignores keys that are undefined, so unreadable dataRows match an expectation without
  // that key.
  expect(readUnfinishedFiles(stored)).toEqual(files);
});
