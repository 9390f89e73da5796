import { expect, it } from 'vitest';
import type { Cell } from '../reading/blocks';
import { inColumns, textsApart } from './columns';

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

it('has a long amount below the shorter ones that end where it does, not below the currency beside them', () => {
  const font = { bold: false, italic: false, family: 'Arial' };
  const cellOf = (text: string, column: number, x1: number, columns = 1): Cell => {
    const area = { x0: x1 - text.length * 5, x1, y0: 0, y1: 10 };
    const lines = [{ ...area, words: [{ ...area, text, size: 10, order: 0, font }] }];
    const blocks = [{ kind: 'paragraph' as const, ...area, lines, align: 'right' as const, hasBullet: false }];
    return { column, columns, rows: 1, blocks, strokes: {} };
  };
  const rows = [
    [cellOf('Weekly', 0, 40), cellOf('$', 1, 65), cellOf('71.15', 2, 100)],
    [cellOf('Yearly', 0, 40), cellOf('1,850.00', 1, 100, 2)],
    [cellOf('Paid', 0, 40), cellOf('1,850.00', 1, 80, 2)],
  ].map((cells, y0) => ({ y0, y1: y0 + 1, cells }));
  const places = inColumns({ columns: [0, 50, 70], rows }).rows.map(({ cells }) => cells.map(({ column }) => column));
  expect(places).toEqual([
    [0, 1, 2],
    [0, 2],
    [0, 1],
  ]);
});

it('keeps amounts of a line apart, also where they look like the number of a list, or stand close to each other', () => {
  const font = { bold: false, italic: false, family: 'Arial' };
  const apart = (texts: readonly string[], white: number): string[] => {
    const tab = { at: 50, isAtRight: false, hasDots: false };
    const words = texts.map((text, order) => {
      const x0 = order * (20 + white);
      const isFar = order === 1 && white > 25;
      return { text, x0, x1: x0 + 20, y0: 0, y1: 10, size: 10, order, font, ...(isFar && { tab }) };
    });
    return textsApart(words).map((own) => own.map(({ text }) => text).join(' '));
  };
  expect(apart(['37.5', '33.3'], 30)).toEqual(['37.5', '33.3']);
  expect(apart(['2.1', 'Results'], 30)).toEqual(['2.1 Results']);
  expect(apart(['1,540.0', '9,522.6'], 3)).toEqual(['1,540.0', '9,522.6']);
  expect(apart(['14.6', '–'], 12)).toEqual(['14.6', '–']);
  expect(apart(['12.5', '–', '14.5'], 3)).toEqual(['12.5 – 14.5']);
  expect(apart(['17,62', '8,000'], 3)).toEqual(['17,62 8,000']);
});
