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
  WATERMARK_POSITIONS,
  WATERMARK_SIZES,
  watermarkBoundingBox,
  watermarkPreviewMimeType,
} from './index';

describe('typed pages', () => {
  it.each<[string | undefined, number[]]>([
    ['5, 1–3,,2', [5, 1, 2, 3]],
    ['1 - 2', [1, 2]],
    ['  ', []],
    [undefined, []],
  ])('%j are the pages %j', (text, pages) => {
    expect(parsePageNumbers(text)).toEqual({ pages, empty: pages.length === 0 });
  });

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

describe('a box that a finder named', () => {
  const pages = [{ width: 100, height: 200 }];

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
