import { expect, it } from 'vitest';
import type { DocumentTree, PageTree } from '../reading/tree/document-tree';
import type { Word } from '../reading/lines';
import type { RunningLine } from '../reading/texts/running-lines';
import { PartMaker } from './parts';
import { sheetPages } from './sheet-pages';

const font = { bold: false, italic: false, family: 'Arial' };

const line = (text: string, y0: number): RunningLine => {
  const words = text.split(' ').map((each, order): Word => {
    const x0 = 50 + order * 200;
    return { text: each, x0, x1: x0 + 30, y0, y1: y0 + 10, size: 10, font };
  });
  const area = { x0: 50, x1: 200, y0, y1: y0 + 10 };
  return { ...area, words, counted: words, parts: [{ ...area, words }] };
};

const maker = new PartMaker({ decimalSign: '.', isAccount: false, dayOrder: undefined }, new Map());

it('keeps the columns at the foot of all pages', () => {
  const foot = ['Address Bank', 'Harbour 0910', 'Bristol 2231'].map((text, at) => line(text, 780 + at * 12));
  const page = { parts: [], running: { head: [], foot, rules: [] }, content: { upright: { width: 600, height: 840 } } };
  const [sheet] = sheetPages({ pages: [page, page] as unknown as PageTree[] } as DocumentTree, maker);
  expect(sheet?.parts.map(({ rows }) => rows.map((row) => row.map(({ text }) => text)))).toEqual([
    [
      ['Address', 'Bank'],
      ['Harbour', '0910'],
      ['Bristol', '2231'],
    ],
  ]);
});
