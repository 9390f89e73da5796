/*
 * Checks how charts and figures are told apart from tables, on hand-made pages that hold only the
 * shapes and words the functions read. The first test sends grounds through `figuresOn` with no
 * charts or grids, so nothing but the texts beside them can rule them out. The other two give
 * `chartsIn` ruled pages, one with bars and one with plain rows of text.
 */
import { expect, it } from 'vitest';
import type { Area } from '../../area';
import { chartsIn, figuresOn } from './figures';
import type { Word } from '../lines';
import type { PageContent } from '../pages/page-content';

const font = { bold: false, italic: false, family: 'Arial' };
const rows = [100, 117, 134].map((y0) => ({ y0, y1: y0 + 12 }));
/**
 * Three cells side by side in each row, from 50 to 200, 250 and 300.
 */
const grounds = rows.flatMap((row) => [50, 200, 250].map((x0) => ({ ...row, x0, x1: x0 === 50 ? 200 : x0 + 50 })));
const words = rows.map((row): Word => ({ ...row, text: 'Total', x0: 52, x1: 80, size: 10, font }));

const figuresOf = (boxes: readonly Area[], texts: Word[]): Area[] => {
  const shapes = {
    across: [],
    down: [],
    pictures: [],
    drawings: [],
    turned: [],
    grounds: boxes.map((area) => ({ ...area, objects: [] })),
  };
  return figuresOn({ ...shapes, words: texts } as Partial<PageContent> as PageContent, [], []);
};

it('takes grounds for a drawing, but not those of the empty cells beside a text', () => {
  expect(figuresOf(grounds, [])).toHaveLength(1);
  // Each word lies in the first cell of its row, which rules out the two empty cells at the same
  // height too.
  expect(figuresOf(grounds, words)).toEqual([]);
});

const rule = (from: number, to: number, at: number) => ({ from, to, at, thickness: 1, color: '000000', objects: [] });

it('takes a frame with bars for a chart', () => {
  // Widths run 140, 160, 180, 200, 220 at one height of 10: five lengths, which count as bars
  // without any curve.
  const bars = [40, 60, 80, 100, 120].map((y0) => ({ x0: 200, x1: 300 + y0, y0, y1: y0 + 10, objects: [] }));
  const lines = { across: [30, 150].map((at) => rule(50, 500, at)), down: [50, 500].map((at) => rule(30, 150, at)) };
  const page = { ...lines, drawings: [], grounds: bars, words: [], turned: [] };
  expect(chartsIn(page as Partial<PageContent> as PageContent)).toHaveLength(1);
});

it('takes no table for a chart whose years fall by even steps, however many lines part its rows', () => {
  const texts = ['2023', '2022', '2021', '2020', '2019'].flatMap((year, row) =>
    [year, `${row * 7 + 12}`].map((text, column): Word => {
      const x0 = 55 + column * 100;
      const y0 = 103 + row * 16;
      return { text, x0, x1: x0 + 20, y0, y1: y0 + 10, size: 10, font };
    }),
  );
  // Rules at 100, 116 and on to 180 enclose each text, the first from 103 to 113.
  const across = Array.from({ length: 6 }, (_, row) => rule(50, 250, 100 + row * 16));
  const page = { across, down: [], drawings: [], grounds: [], words: texts, turned: [] };
  expect(chartsIn(page as Partial<PageContent> as PageContent)).toEqual([]);
});
