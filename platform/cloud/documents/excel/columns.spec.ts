import { expect, it } from 'vitest';
import { inColumns } from './columns';

/** Each row as the sides at which its cells begin, and the last one ends at 100. */
const columnsOf = (rows: readonly number[][]): string[] => {
  const columns = [...new Set(rows.flat())].sort((a, b) => a - b);
  const table = inColumns({
    columns,
    rows: rows.map((sides, at) => ({
      ...{ y0: at, y1: at + 1 },
      cells: sides.map((side, index) => {
        const [column, end] = [side, sides[index + 1]].map((x) => columns.indexOf(x ?? NaN)) as [number, number];
        return { column, columns: (end < 0 ? columns.length : end) - column, rows: 1, blocks: [], strokes: {} };
      }),
    })),
  });
  return table.rows.map(({ cells }) => cells.map((cell) => `${cell.column}${'+'.repeat(cell.columns - 1)}`).join(' '));
};

it.each([
  [
    'sums in boxes that don’t quite meet the columns above',
    [
      [0, 10, 50, 80],
      [0, 10, 50, 80],
      [0, 78],
    ],
    ['0 1 2 3', '0 1 2 3', '0++ 3'],
  ],
  [
    'a heading over two columns',
    [
      [0, 50],
      [0, 50, 75],
    ],
    ['0 1+', '0 1 2'],
  ],
  [
    'a name and a value in each row, wherever these begin',
    [
      [0, 30],
      [0, 70],
    ],
    ['0 1', '0 1'],
  ],
])('has no more columns than a row has cells: %s', (_, rows, expected) => {
  expect(columnsOf(rows)).toEqual(expected);
});

it('keeps cells apart whose texts reach into each other', () => {
  const cells = [0, 1, 2].map((column) => ({ column, columns: 1, rows: 1, blocks: [], strokes: {} }));
  const { rows } = inColumns({ columns: [0, 30, 20], rows: [{ y0: 0, y1: 1, cells }] });
  expect(rows[0]?.cells).toEqual(cells);
});
