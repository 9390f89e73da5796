import { expect, it } from 'vitest';
import type { DocumentTree, PageTree } from '../reading/document-tree';
import type { Word } from '../reading/lines';
import { PAGE } from '../reading/running-lines';
import type { RunningLine } from '../reading/running-lines';
import { PartMaker } from './parts';
import { sheetPages } from './sheet-pages';

const font = { bold: false, italic: false, family: 'Arial' };

const line = (text: string, number: number, y0: number): RunningLine => {
  const counted = text.split(' ').map((each, order): Word => {
    const x0 = 50 + order * 33;
    return { text: each, x0, x1: x0 + 30, y0, y1: y0 + 10, size: 10, order, font };
  });
  const words = counted.map((word) => ({ ...word, text: word.text.replace(PAGE, String(number)) }));
  const area = { x0: 50, x1: 200, y0, y1: y0 + 10 };
  return { ...area, words, counted, parts: [{ ...area, words }] };
};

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
  const sheets = sheetPages(
    tree,
    new PartMaker({ decimalSign: '.', isAccount: false, dayOrder: undefined }, new Map()),
  );
  expect(sheets.map(({ parts }) => parts.flatMap(({ rows }) => rows.flat().map(({ text }) => text)))).toEqual([
    ['Harbour 1'],
    ['Quay 2'],
  ]);
});
