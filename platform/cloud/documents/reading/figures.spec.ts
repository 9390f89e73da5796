/*
 * Checks which areas chartsIn and figuresOn return for small pages built by hand from boxes, rules
 * and words. Pages for figuresOn go through figuresOf, which passes no charts, so the result rests
 * on the shapes, words and grids alone; chartsIn gets its pages directly. The casts let a page
 * hold just the lists that these functions read.
 */
import { expect, it } from 'vitest';
import type { Area } from './area';
import { chartsIn, figuresOn } from './figures';
import type { Grid } from './grids';
import type { Word } from './lines';
import type { PageContent } from './page-content';

const font = { bold: false, italic: false, family: 'Arial' };
const rows = [100, 117, 134].map((y0) => ({ y0, y1: y0 + 12 }));
/**
 * Each row has boxes at 50–200, 200–250 and 250–300, and its word at 52–80 lies in the first
 * alone.
 */
const grounds = rows.flatMap((row) => [50, 200, 250].map((x0) => ({ ...row, x0, x1: x0 === 50 ? 200 : x0 + 50 })));
const words = rows.map((row, order): Word => ({ ...row, text: 'Total', x0: 52, x1: 80, size: 10, order, font }));

const figuresOf = (boxes: readonly Area[], texts: Word[], grids: Grid[] = []): Area[] => {
  const shapes = {
    across: [],
    down: [],
    pictures: [],
    drawings: [],
    turned: [],
    grounds: boxes.map((area) => ({ ...area, objects: [] })),
  };
  return figuresOn({ ...shapes, words: texts } as Partial<PageContent> as PageContent, [], grids);
};

// One box with a word marks its whole row as written, so the two empty boxes beside it drop out as
// well.
it('takes grounds for a drawing, but not those of the empty cells beside a text', () => {
  expect(figuresOf(grounds, [])).toHaveLength(1);
  expect(figuresOf(grounds, words)).toEqual([]);
});

const rule = (from: number, to: number, at: number) => ({ from, to, at, thickness: 1, color: '000000', objects: [] });

it('takes a frame with bars for a chart, however many names these have, unless words stand on them', () => {
  // The widths run from 140 to 220, five different lengths, while the heights are all 10.
  const bars = [40, 60, 80, 100, 120].map((y0) => ({ x0: 200, x1: 300 + y0, y0, y1: y0 + 10, objects: [] }));
  const chartsAt = (x0: number): Area[] => {
    const names = bars.flatMap(({ y0, y1 }, order) =>
      ['Trade', 'and', 'industry', `${order}0`].map((text, at): Word => {
        // Four words take up 60–175, left of the bars at 200, or 210–325, within even the shortest
        // bar, which ends at 340. Bars that hold words are not counted.
        const left = x0 + at * 30;
        return { text, x0: left, x1: left + 25, y0, y1, size: 10, order, font };
      }),
    );
    return chartsIn({
      ...{ across: [30, 150].map((at) => rule(50, 500, at)), down: [50, 500].map((at) => rule(30, 150, at)) },
      ...{ drawings: [], grounds: bars, words: names, turned: [] },
    } as Partial<PageContent> as PageContent);
  };
  expect(chartsAt(60)).toHaveLength(1);
  expect(chartsAt(210)).toEqual([]);
});

it('takes a coloured box that fills a small part of a cell for a picture', () => {
  const box = { x0: 160, x1: 190, y0: 130, y1: 150 };
  const grid = {
    across: [100, 300].map((at) => rule(50, 200, at)),
    down: [50, 200].map((at) => rule(100, 300, at)),
    xs: [50, 200].map((at) => ({ from: at, to: at })),
    ys: [100, 300].map((at) => ({ from: at, to: at })),
  };
  // The box covers 600 of the cell's 30000, so it counts as a picture by itself; without a grid it
  // is one light part.
  expect(figuresOf([box], [], [grid])).toEqual([box]);
  expect(figuresOf([box], [])).toEqual([]);
});

it('takes the numbers beside a chart for its axis, but not those of a table that goes on below it', () => {
  const numbersTo = (count: number): Word[] =>
    Array.from({ length: count }, (_, row): Word => {
      // The first three numbers are level with the bars, which end at 138. Eight go down to 208,
      // so the column outruns the chart and its left side stays at 50.
      const y0 = 100 + row * 14;
      return { text: `${row * 10}`, x0: 30, x1: 42, y0, y1: y0 + 10, size: 10, order: row, font };
    });
  const bars = [100, 114, 128].map((y0) => ({ x0: 50, x1: 50 + y0, y0, y1: y0 + 10 }));
  expect(figuresOf(bars, numbersTo(3))).toMatchObject([{ x0: 30 }]);
  expect(figuresOf(bars, numbersTo(8))).toMatchObject([{ x0: 50 }]);
});

it('takes bars beside an axis for a chart, whose numbers fall by even steps, but not those beside the rows of a list', () => {
  const bars = [50, 80, 110, 140].map((x0) => ({ x0, x1: x0 + 20, y0: 60 + x0, y1: 200, objects: [] }));
  const chartsBeside = (numbers: readonly string[]): Area[] => {
    const texts = numbers.map((text, order): Word => {
      const y0 = 100 + order * 20;
      return { text, x0: 30, x1: 42, y0, y1: y0 + 10, size: 10, order, font };
    });
    // Without rules there is no frame, so a chart can come only from the numbers beside the bars.
    const page = { across: [], down: [], drawings: [], grounds: bars, words: texts, turned: [] };
    return chartsIn(page as Partial<PageContent> as PageContent);
  };
  // These fall by 20 each time. The list below rises instead, and the last column falls by 20,
  // then 30, then 10.
  expect(chartsBeside(['100', '80', '60', '40', '20', '0'])).toMatchObject([{ x0: 30, x1: 160 }]);
  expect(chartsBeside(['1', '2', '3', '4', '5', '6'])).toEqual([]);
  expect(chartsBeside(['100', '80', '50', '40', '20', '0'])).toEqual([]);
});

it('takes no table for a chart whose years fall by even steps, however many lines part its rows', () => {
  const texts = ['2023', '2022', '2021', '2020', '2019'].flatMap((year, row) =>
    [year, `${row * 7 + 12}`].map((text, column): Word => {
      const [x0, y0] = [55 + column * 100, 103 + row * 16];
      return { text, x0, x1: x0 + 20, y0, y1: y0 + 10, size: 10, order: 2 * row + column, font };
    }),
  );
  // The years do pass as an axis, falling by 1 every 16, but nothing except rules stands beside
  // them, and rules alone make no chart.
  const across = Array.from({ length: 6 }, (_, row) => rule(50, 250, 100 + row * 16));
  const page = { across, down: [], drawings: [], grounds: [], words: texts, turned: [] };
  expect(chartsIn(page as Partial<PageContent> as PageContent)).toEqual([]);
});
