import { expect, it } from 'vitest';
import type { Area } from './area';
import { figuresOn } from './figures';
import type { Word } from './lines';

const font = { bold: false, italic: false, family: 'Arial' };
const rows = [100, 117, 134].map((y0) => ({ y0, y1: y0 + 12 }));
const grounds = rows.flatMap((row) => [50, 200, 250].map((x0) => ({ ...row, x0, x1: x0 === 50 ? 200 : x0 + 50 })));
const words = rows.map((row, order): Word => ({ ...row, text: 'Total', x0: 52, x1: 80, size: 10, order, font }));

const figuresOf = (texts: Word[]): Area[] =>
  figuresOn({
    pictures: [],
    drawings: [],
    charts: [],
    grids: [],
    grounds: grounds.map((area) => ({ ...area, objects: [], color: 'ececec' })),
    words: texts,
  });

it('takes grounds for a drawing, but not those of the empty cells beside a text', () => {
  expect(figuresOf([])).toHaveLength(1);
  expect(figuresOf(words)).toEqual([]);
});

it('takes a coloured box that fills a small part of a cell for a picture', () => {
  const box = { x0: 160, x1: 190, y0: 130, y1: 150 };
  const rule = (from: number, to: number, at: number) => ({ from, to, at, thickness: 1, color: '000000', objects: [] });
  const grid = {
    across: [100, 300].map((at) => rule(50, 200, at)),
    down: [50, 200].map((at) => rule(100, 300, at)),
    xs: [50, 200].map((at) => ({ from: at, to: at })),
    ys: [100, 300].map((at) => ({ from: at, to: at })),
  };
  const page = {
    pictures: [],
    drawings: [],
    charts: [],
    words: [],
    grounds: [{ ...box, objects: [], color: '0000ff' }],
  };
  expect(figuresOn({ ...page, grids: [grid] })).toEqual([box]);
  expect(figuresOn({ ...page, grids: [] })).toEqual([]);
});
