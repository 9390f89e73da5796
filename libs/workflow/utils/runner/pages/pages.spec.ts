/*
 * Exercises the page helpers through the folder's index, as pure calls without any step being run.
 * Typed text goes through `parsePageNumbers` to pages from 1, then to stored lists from 0 and
 * back, so both directions are checked against the same strings. The watermark tests derive stored
 * boxes from a position and size, then pass them to `valuesForPages` with page sizes in points.
 * The last group turns the box of a finder step into points on its page, or expects a refusal.
 */
import type { PageSize } from '@orvend/bridge-contract';
import type { ParameterValues } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import type { CapturedBox } from './index';
import {
  captureBox,
  describePages,
  fromPageIndices,
  fromSplitRanges,
  parsePageNumbers,
  readWatermarkPlacement,
  toPageExpression,
  toPageIndices,
  toSplitRanges,
  valuesForPages,
  WATERMARK_POSITIONS,
  WATERMARK_SIZES,
  watermarkBoundingBox,
  watermarkPreviewMimeType,
} from './index';

describe('typed pages', () => {
  // Order is kept and repeats are dropped: the closing 2 adds nothing because 1–3 already brought
  // it. An empty part between commas is no error.
  it.each<[string | undefined, number[]]>([
    ['5, 1–3,,2', [5, 1, 2, 3]],
    ['1 - 2', [1, 2]],
    ['  ', []],
    [undefined, []],
  ])('%j are the pages %j', (text, pages) => {
    expect(parsePageNumbers(text)).toEqual({ pages, empty: pages.length === 0 });
  });

  // The limit of 100,000 holds for the whole text, not just for one range. 1-90000 uses up 89,999
  // and leaves 10,001; 2-90000 needs 89,998, so that part is named and the third is never read.
  it.each([
    ['1, 00', 'Pages start at 1. Use page numbers and ranges, like 1, 3–5.'],
    ['5–2', '“5–2” isn’t a range. Use page numbers and ranges, like 1, 3–5.'],
    ['1-9999999999', '“1-9999999999” isn’t a range. Use page numbers and ranges, like 1, 3–5.'],
    ['1-90000,2-90000,3-90000', '“2-90000” isn’t a range. Use page numbers and ranges, like 1, 3–5.'],
    ['1, two', '“two” isn’t a page number. Use page numbers and ranges, like 1, 3–5.'],
    ['1, LAST', '“last” isn’t available yet. Use page numbers, like 1, 3–5.'],
  ])('%j: %s', (text, error) => {
    expect(parsePageNumbers(text)).toEqual({ empty: false, error });
  });

  it.each([
    ['1, 3–5', '0,2,3,4'],
    ['1–3, 7', '0,1,2,6'],
  ])('%s are stored as %s and come back', (typed, stored) => {
    const { pages = [] } = parsePageNumbers(typed);
    expect([toPageExpression(pages), toPageIndices(pages), fromPageIndices(stored)]).toEqual([typed, stored, typed]);
  });

  it('come back without what can’t be read', () => {
    // Each part is parsed by itself, so "x" and "-1" cost only themselves. The indices 4, 0, 0
    // become 0, 4 and are shown as 1, 5.
    expect([fromPageIndices('4,,x,0,-1,0'), fromPageIndices()]).toEqual(['1, 5', '']);
  });

  it('are stored for each file of a split', () => {
    expect(toSplitRanges([[1, 2], [3, 4]])).toBe('0,1|2,3'); // prettier-ignore
    expect([fromSplitRanges('0,1| |2,3'), fromSplitRanges('')]).toEqual([['1–2', '3–4'], []]);
  });

  it.each<[number[], string]>([
    [[], ''],
    [[1], '1'],
    [[1, 3, 4], '1, 3 and 4'],
    [[1, 2, 3, 4, 5, 6, 7, 8, 9], '1, 2, 3, 4, 5, 6, 7, 8…'],
  ])('%j read "%s"', (pages, text) => {
    expect(describePages(pages)).toBe(text);
  });
});

describe('a watermark’s place', () => {
  // Boxes are for the 595 by 792 reference page with a margin of 24. Small at bottom center starts
  // at (595 − 80) / 2 = 257.5, rounded to 258, and at 792 − 24 − 24 = 744.
  it.each([
    ['top-left', 'small', '24,24,104,48'],
    ['center', 'medium', '238,378,358,414'],
    ['middle-right', 'large', '391,369,571,423'],
    ['bottom-center', 'small', '258,744,338,768'],
  ] as const)('%s, %s: %s', (position, size, box) => {
    expect(watermarkBoundingBox(position, size)).toBe(box);
  });

  it('reads back as what was chosen', () => {
    for (const { value: position } of WATERMARK_POSITIONS) {
      for (const { value: size } of WATERMARK_SIZES) {
        expect(readWatermarkPlacement(watermarkBoundingBox(position, size))).toEqual({ position, size });
      }
    }
    expect(readWatermarkPlacement('nonsense')).toEqual({ position: 'bottom-right', size: 'medium' });
    // No picker box matches this one, so the nearest by summed edge distance wins. Only the row is
    // pinned, as the size is a guess.
    expect(readWatermarkPlacement('210,10,290,60').position).toMatch(/^top/);
  });

  it.each([
    ['C:\\img\\paid.PNG', 'image/png'],
    ['/my.images/stamp', undefined],
    ['/img/stamp.tiff', undefined],
  ])('previews %s as %s', (path, type) => {
    expect(watermarkPreviewMimeType(path)).toBe(type);
  });
});

describe('a chosen watermark place on a document’s pages', () => {
  const portrait = { width: 595.28, height: 841.89 };
  const landscape = { width: 841.89, height: 595.28 };
  const letter = { width: 612, height: 792 };
  const label = { width: 200, height: 100 };
  const onPages = (values: ParameterValues, ...pages: PageSize[]) =>
    valuesForPages(values, pages).map(({ boundingBox, pageIndices }) => [boundingBox, pageIndices]);
  const boundingBox = watermarkBoundingBox('bottom-right', 'medium');

  // Landscape A4 floors to 841 by 595, so a 120 by 36 stamp starts at 841 − 120 − 24 = 697 and 595
  // − 36 − 24 = 535. On the label a third of the width is the limit: the stamp shrinks to 67 by
  // 20, and the lower margin to 100 / 6, floored to 16. Page indices are written only when more
  // than one box is needed.
  it.each<[string, PageSize[], [string, string | undefined][]]>([
    ['as stored on A4 and Letter', [portrait, letter], [[boundingBox, undefined]]],
    ['on landscape pages', [landscape, landscape], [['697,535,817,571', undefined]]],
    [
      'with a box for each size',
      [portrait, landscape, label, letter, landscape],
      [
        [boundingBox, '0,3'],
        ['697,535,817,571', '1,4'],
        ['109,64,176,84', '2'],
      ],
    ],
    ['as stored where the sizes are unknown', [], [[boundingBox, undefined]]],
  ])('%s', (_, pages, places) => {
    expect(onPages({ boundingBox }, ...pages)).toEqual(places);
  });

  it('needs few boxes for thousands of scans that all differ a little', () => {
    // The remainders of 17 and 23 combine to 391 different sizes, so a box for each exact size
    // would fail here.
    const scans = Array.from({ length: 3000 }, (_, i) => ({ width: 590 + (i % 17), height: 830 + (i % 23) }));
    expect(onPages({ boundingBox }, ...scans).length).toBeLessThan(4);
  });

  it('counts the chosen pages alone, and leaves a page list that does not fit to whoever stamps', () => {
    expect(onPages({ boundingBox, pageIndices: '0' }, portrait, landscape)).toEqual([[boundingBox, '0']]);
    expect(onPages({ boundingBox, pageIndices: '1,7' }, portrait, landscape)).toEqual([[boundingBox, '1,7']]);
  });

  it('stands at the position that the window shows for a new step', () => {
    // The default of a new step matches no picker box, yet counts as chosen. Its own 80 by 50 size
    // is kept: on landscape it starts at (841 − 80) / 2 = 380.5, rounded to 381.
    const unchanged = { boundingBox: '210,10,290,60' };
    expect(onPages(unchanged, portrait, landscape, label)).toEqual([
      ['210,10,290,60', '0'],
      ['381,24,461,74', '1'],
      ['73,16,127,50', '2'],
    ]);
  });

  it('leaves a box of any other origin alone, unless nobody would see the stamp', () => {
    const typed = { boundingBox: '400,700,500,750' };
    expect(onPages(typed, portrait)).toEqual([[typed.boundingBox, undefined]]);
    expect(onPages({ ...typed, centerOnPage: 'true' }, landscape)).toEqual([[typed.boundingBox, undefined]]);
    expect(onPages({ ...typed, pageIndices: '0' }, portrait, landscape)).toEqual([[typed.boundingBox, '0']]);
    // The box starts at y 700, below the landscape page's 595.28. The cases above pass because
    // centering ignores the box, or because page 2 isn't stamped.
    expect(() => onPages(typed, portrait, landscape)).toThrow('outside page 2');
  });
});

describe('a box that a finder named', () => {
  const pages = [{ width: 100, height: 200 }];

  // Page 9 doesn't exist, but values in points need no page size. Four equal fractions span no
  // area as corners, so they are read as origin and size.
  it.each<[number, number[], Omit<CapturedBox, 'pageIndex'>]>([
    [0, [0.25, 0.5, 0.75, 1], { x: 25, y: 100, width: 50, height: 100 }],
    [9, [100, 200, 300, 400, 5], { x: 100, y: 200, width: 300, height: 400 }],
    [9, [0.5, 0.5, 0.5, 0.5], { x: 0.5, y: 0.5, width: 0.5, height: 0.5 }],
  ])('on page %i, %j', (pageIndex, box, captured) => {
    expect(captureBox(pageIndex, box, pages)).toEqual({ pageIndex, ...captured });
  });

  it.each<[number, number[], string]>([
    [1, [0, 0, 1, 1], 'input_unusable'],
    [-1, [0, 0, 1, 1], 'input_unusable'],
    [0, [1, 2, 3], 'cloud_response'],
  ])('on page %i, %j, is never guessed: %s', (pageIndex, box, kind) => {
    expect(() => captureBox(pageIndex, box, pages)).toThrow(expect.objectContaining({ kind }));
  });
});
