import { expect, it } from 'vitest';
import { inColumnsOf } from './column-widths';
import type { Part } from './parts';
import type { SheetCell } from './sheet-cells';

/** A row of texts that begin at these places, as wide as these are apart. */
const partAt = (columns: readonly number[], width: number): Part => {
  const row = columns.map((x0, column): SheetCell => {
    const area = { x0, x1: x0 + width, y0: 0, y1: 10 };
    const word = { ...area, text: 'Total', size: 10, font: { bold: false, italic: false, family: 'Arial' } };
    return {
      ...{ ...area, column, columns: 1, rows: 1, text: 'Total', lines: [[word]], pictures: [] },
      ...{ align: 'left', alignVertical: 'top', indent: 0 },
    };
  });
  return { y0: 0, y1: 10, columns, rows: [row] };
};

it.each([
  ['below the columns that they stand below on the page', 30, [2, 3]],
  ['from the first column on where these have no room', 90, [0, 1]],
])('puts totals %s', (_, width, places) => {
  const main = partAt([50, 250, 300, 350], 40);
  const part = inColumnsOf(partAt([298, 352], width), main, [200, 200, 50, 50], 1);
  expect(part.rows.flat().map(({ column }) => column)).toEqual(places);
});
