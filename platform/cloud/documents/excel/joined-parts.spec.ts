import { expect, it } from 'vitest';
import type { Word } from '../reading/lines';
import { withoutGaps } from './joined-parts';
import type { Part } from './parts';
import type { SheetCell } from './sheet-cells';

const FONT = { family: 'Arial', bold: false, italic: false };

/** Texts above each other, as “text@left”; without rows of several cells it is a text. */
function part(...rows: string[]): Part {
  const cells = rows.map((row) =>
    row.split(' | ').map((cell, column): SheetCell => {
      const [text = '', x0 = column * 100] = cell.split('@');
      const area = { x0: Number(x0), x1: Number(x0) + 20, y0: 0, y1: 10 };
      const font = { ...FONT, bold: text === text.toUpperCase() && /\p{L}/u.test(text) };
      const word: Word = { ...area, text, size: 10, font };
      const place = { column, columns: 1, rows: 1, align: 'left', alignVertical: 'top', indent: 0 } as const;
      return { ...area, ...place, text, lines: [[word]], pictures: [] };
    }),
  );
  const columns = (cells[0] ?? []).map(({ x0 }) => x0);
  return { y0: 0, y1: 10, rows: cells, columns: columns.length > 1 ? columns : [] };
}

it.each([
  [
    'rows that stand a little apart',
    part('ITEM | PRICE', 'Chair | 12'),
    part('Lamp | 7', 'Sofa | 90'),
    '0 1, 0 1, 0 1, 0 1',
  ],
  [
    'a total without some of the columns',
    part('Chair | 4 | 12', 'Desk | 1 | 40'),
    part('5@100 | 52@200'),
    '0 1 2, 0 1 2, 1 2',
  ],
  [
    'a total that reaches into the column before its own',
    part('Chair | 4 | 12', 'Desk | 1 | 40'),
    part('Total | 1,052.00 €@190'),
    '0 1 2, 0 1 2, 0 2',
  ],
  [
    'not what has an empty column behind the last one',
    part('Chair | 4 | 12', 'Desk | 1 | 40'),
    part('52@200 | @300'),
    undefined,
  ],
  ['not what stands in other places', part('Chair | 4 | 12'), part('Lamp@60 | 7@160'), undefined],
])('joins what belongs to one table: %s', (_, above, below, expected) => {
  const [table, ...others] = withoutGaps([above, { ...below, y0: 12, y1: 22 }]);
  const places = table?.rows.map((row) => row.map(({ column }) => column).join(' '));
  expect(others.length > 0 ? undefined : places?.join(', ')).toBe(expected);
});
