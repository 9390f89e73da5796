import { expect, it } from 'vitest';
import { sheetCell } from './sheet-cells';
import { below, beside } from './sheet-part';
import type { Part } from './sheet-part';

/** A table whose texts stand at these places of a page, “60-90” from left to right. */
function table(y0: number, count: number, sides: string): Part {
  const columns = sides.split(' ').map((side) => {
    const [x0 = 0, x1 = 0] = side.split('-').map(Number);
    return { x0, x1 };
  });
  const rows = Array.from({ length: count }, (_, row) => ({ y0: y0 + 12 * row, isNext: row > 0 }));
  const cells = rows.flatMap((place, row) =>
    columns.map((side, column) => {
      const area = { ...side, y0: place.y0, y1: place.y0 + 10 };
      return sheetCell({ lines: [] }, { ...area, row, column, text: 'x' });
    }),
  );
  return { x0: columns[0]?.x0 ?? 0, x1: columns.at(-1)?.x1 ?? 0, y0, y1: y0 + 12 * count, columns, rows, cells };
}

/** In which column each cell of a row stands, and how many more it takes. */
const placesIn = ({ cells }: Part, row: number): string =>
  cells
    .filter((cell) => cell.row === row)
    .map(({ column, columns }) => `${column}${'+'.repeat(columns - 1)}`)
    .join(' ');

it.each([
  [
    'a head above its numbers, and an empty column',
    '60-100 110-150 160-200 210-250',
    '80-100 165-200 240-250',
    '0 1 2 3',
    '0 2 3',
  ],
  ['a sum below the amounts, with its name', '400-440 460-500', '60-100 150-300 420-440 480-500', '2 3', '0 1 2 3'],
  [
    'a table that has nothing to do with the larger one',
    '70-90 120-140 160-180',
    '60-200 300-340 400-440',
    '0 1 2',
    '0 1 2',
  ],
])('keeps the columns of the larger table for %s', (_, small, large, first, second) => {
  const part = below([table(100, 1, small), table(112, 9, large)]);
  expect([placesIn(part, 0), placesIn(part, 1)]).toEqual([first, second]);
});

it('lets tables beside each other share rows, with a column between them', () => {
  const part = beside([table(100, 5, '60-90 100-130'), table(112, 2, '200-230')]);
  expect([0, 1, 2, 3].map((row) => placesIn(part, row))).toEqual(['0 1', '0 1 3', '0 1 3', '0 1']);
});
