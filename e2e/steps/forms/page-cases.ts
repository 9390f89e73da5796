/*
 * Describes how the steps that rotate, delete, split and merge pages are set, and judges the files
 * that come out. The source documents carry a number on every page, so a result shows by its text
 * which pages it holds and in which order. Rotation doesn't change that text, so it is judged from
 * the rendered picture instead. The forms count pages from 1, while the expected settings count
 * from 0.
 */
import assert from 'node:assert/strict';
import { drawnDocument } from '../../../platform/cloud/documents/testing/drawn-document';
import { pictures, text } from '../../../platform/paxlin/fixtures/judges';
import type { Picture } from '../../../platform/paxlin/fixtures/judges';
import { addRange, choose, pick, type } from './choices';
import type { FormCase, SavedFile } from './form-case';

/** A document in which each page shows its own number in the upper left corner. */
export const numberedPages =
  (count: number, word = 'Page') =>
  () =>
    drawnDocument(Array.from({ length: count }, (_, index) => ({ texts: [[50, 80, `${word} ${index + 1}`, 30]] })));

/**
 * Gives one list per file, with the last number before each form feed, which ends a page in the
 * extracted text. A file with the pages 3 and 5 gives [3, 5].
 */
const pagesIn = (files: readonly SavedFile[]) =>
  files.map(({ bytes }) => (text(bytes).match(/\d+(?=\s*\f)/g) ?? []).map(Number));

/**
 * Scans row by row from the top and takes the half of the page in which the first dark pixel lies.
 * The text starts at the upper left, so a quarter turn to the right brings it to the top right.
 */
function cornerOf({ width, height, at }: Picture): string {
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (at(x, y)[0] < 128) return `${y < height / 2 ? 'top' : 'bottom'} ${x < width / 2 ? 'left' : 'right'}`;
    }
  }
  return '';
}

/**
 * Takes one corner for each of the three pages; a page that isn't rotated stays at 'top left'.
 */
const turns = (corners: readonly string[]): Pick<FormCase, 'documents' | 'judge'> => ({
  documents: { 'letter.pdf': numberedPages(3) },
  judge: ([letter]) => assert.deepEqual(letter && pictures(letter.bytes).map(cornerOf), corners),
});

const ROTATE = { offer: 'Rotate pages', search: 'rotate' };
const DELETE = { offer: 'Delete pages', search: 'delete' };
const SPLIT = { offer: 'Split PDF', search: 'split' };
const MERGE = { offer: 'Merge PDFs', search: 'combine' };

/**
 * The number before “of” tells from which file a page comes. The files are listed as 10, 2, 0, an
 * order that none of the merge cases expects.
 */
const FILES = {
  'file10.pdf': numberedPages(1, '10 of'),
  'file2.pdf': numberedPages(1, '2 of'),
  'b.pdf': numberedPages(1, '0 of'),
};

export const PAGE_CASES: readonly FormCase[] = [
  {
    ...ROTATE,
    name: 'Rotate all pages to the right',
    choices: [choose('All pages'), choose('90° right')],
    stored: { 'Rotate pages': { page_index: '-1', amount: '90' } },
    ...turns(['top right', 'top right', 'top right']),
  },
  {
    ...ROTATE,
    name: 'Rotate one page to the left',
    choices: [choose('One page'), type('Page number', '3'), choose('90° left')],
    stored: { 'Rotate pages': { page_index: '2', amount: '270' } },
    ...turns(['top left', 'top left', 'bottom left']),
    isQuick: true,
  },
  {
    ...ROTATE,
    name: 'Rotate the first page upside down',
    choices: [choose('One page'), type('Page number', '1'), choose('180°')],
    stored: { 'Rotate pages': { page_index: '0', amount: '180' } },
    ...turns(['bottom right', 'top left', 'top left']),
  },
  {
    ...DELETE,
    name: 'Delete pages, typed out of order',
    choices: [type('Pages to delete', '5, 1–2, 8', '1–2, 5, 8')],
    stored: { 'Delete pages': { pageIndices: '4,0,1,7' } },
    documents: { 'letter.pdf': numberedPages(9) },
    // Of nine pages, 1, 2, 5 and 8 are deleted. The setting keeps the typed order, so 5, 1–2, 8
    // becomes 4,0,1,7.
    judge: (results) => assert.deepEqual(pagesIn(results), [[3, 4, 6, 7, 9]]),
    isQuick: true,
  },
  {
    ...SPLIT,
    name: 'Split as it is offered',
    choices: [type('File 1', '1–2'), type('File 2', '3–4')],
    stored: { 'Split PDF': { pageIndices: '0,1|2,3' } },
    documents: { 'letter.pdf': numberedPages(4) },
    judge: (results) =>
      assert.deepEqual(pagesIn(results), [
        [1, 2],
        [3, 4],
      ]),
  },
  {
    ...SPLIT,
    name: 'Split into three files that share a page',
    choices: [type('File 1', '1-3', '1–3'), type('File 2', '3, 5'), addRange(3, '10')],
    stored: { 'Split PDF': { pageIndices: '0,1,2|2,4|9' } },
    documents: { 'letter.pdf': numberedPages(10) },
    // Page 3 is in two files, and pages 4 and 6 to 9 are in none. An additional file with the
    // remaining pages would fail too.
    judge: (results) => assert.deepEqual(pagesIn(results), [[1, 2, 3], [3, 5], [10]]),
    isQuick: true,
  },
  ...(
    [
      ['By file name, A to Z', 'asc', ['0', '10', '2']],
      ['By file name, Z to A', 'desc', ['2', '10', '0']],
      ['By file name, natural (file2 before file10)', 'natural', ['0', '2', '10']],
    ] as const
  ).map(([order, mergeOrder, expected]): FormCase => ({
    ...MERGE,
    name: `Merge ${order}`,
    choices: [pick('Order', order)],
    stored: { 'Merge PDFs': { mergeOrder } },
    documents: FILES,
    judge: ([merged, ...others]) => {
      // Natural order compares 2 with 10 as numbers, whereas A to Z puts file10 before file2
      // because “1” sorts before “2”.
      assert.deepEqual(merged && text(merged.bytes).match(/\d+(?= of)/g), expected);
      assert.deepEqual(others, []);
    },
    isQuick: mergeOrder === 'natural',
  })),
];
