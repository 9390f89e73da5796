import { expect, it } from 'vitest';
import type { DocumentTree, PageTree } from '../reading/document-tree';
import type { Word } from '../reading/lines';
import { PAGE } from '../reading/running-lines';
import type { RunningLine } from '../reading/running-lines';
import { PartMaker } from './parts';
import { sheetPages } from './sheet-pages';

const font = { bold: false, italic: false, family: 'Arial' };

const line = (text: string, number: number, y0: number, step = 33): RunningLine => {
  const counted = text.split(' ').map((each, order): Word => {
    const x0 = 50 + order * step;
    return { text: each, x0, x1: x0 + 30, y0, y1: y0 + 10, size: 10, order, font };
  });
  const words = counted.map((word) => ({ ...word, text: word.text.replace(PAGE, String(number)) }));
  const area = { x0: 50, x1: 200, y0, y1: y0 + 10 };
  return { ...area, words, counted, parts: [{ ...area, words }] };
};

const maker = new PartMaker({ decimalSign: '.', isAccount: false, dayOrder: undefined }, new Map());

it('keeps the columns at the foot of all pages', () => {
  const foot = ['Address Bank', 'Harbour 0910', 'Bristol 2231'].map((text, at) => line(text, 1, 780 + at * 12, 200));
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

it('leaves out the number of a page, but not what stands beside it on that page alone', () => {
  const pages = ['Harbour', 'Quay'].map((name, index) => ({
    parts: [],
    running: {
      head: [line(`${name} ${PAGE}`, index + 1, 20)],
      foot: [line(`Page ${PAGE}`, index + 1, 780)],
      rules: [],
    },
    isContinued: false,
    content: { upright: { width: 600, height: 800 } },
  }));
  const tree = { pages: pages as unknown as PageTree[] } as DocumentTree;
  const sheets = sheetPages(tree, maker);
  expect(sheets.map(({ parts }) => parts.flatMap(({ rows }) => rows.flat().map(({ text }) => text)))).toEqual([
    ['Harbour 1'],
    ['Quay 2'],
  ]);
});
