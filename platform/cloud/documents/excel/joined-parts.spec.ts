import { expect, it } from 'vitest';
import type { Word } from '../reading/lines';
import { joinedParts, withoutGaps } from './joined-parts';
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
      const word: Word = { ...area, text, size: 10, order: 0, font };
      const place = { column, columns: 1, rows: 1, align: 'left', alignVertical: 'top', indent: 0 } as const;
      return { ...area, ...place, text, lines: [[word]], pictures: [] };
    }),
  );
  const columns = (cells[0] ?? []).map(({ x0 }) => x0);
  return { y0: 0, y1: 10, rows: cells, columns: columns.length > 1 ? columns : [] };
}

const HEAD = part('List of parts');
const FIRST = part('ITEM | PRICE', 'Chair | 12', 'Desk | 40');

it.each([
  ['without what is repeated', [HEAD, FIRST], [HEAD, part('ITEM | PRICE', 'Lamp | 7')], ['', 'ITEM Chair Desk Lamp']],
  ['without a head', [HEAD, FIRST], [part('Lamp | 7'), part('Thanks')], ['', 'ITEM Chair Desk Lamp', '']],
  ['not below another text', [FIRST, part('Thanks')], [part('Lamp | 7')], undefined],
  ['not with a head of its own', [FIRST], [part('PLACE | WEIGHT', 'Hall | 7')], undefined],
  ['not in other places', [FIRST], [part('Lamp@60 | 7@160')], undefined],
  ['not if all is a copy', [HEAD, FIRST], [HEAD, FIRST], undefined],
])('goes on with a table %s', (_, last, next, expected) => {
  const parts = joinedParts(last, last, next);
  expect(
    parts?.map(({ columns, rows }) => (columns.length > 1 ? rows.map(([cell]) => cell?.text).join(' ') : '')),
  ).toEqual(expected);
});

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
    'names that stand over several columns',
    part(' | 2019@110 | 2020@310'),
    part('Chair | 1 | 2 | 3 | 4'),
    '0 1+ 3+, 0 1 2 3 4',
  ],
  [
    'not what has an empty column behind the last one',
    part('Chair | 4 | 12', 'Desk | 1 | 40'),
    part('52@200 | @300'),
    undefined,
  ],
  ['not a table with a head of its own', part('Chair | 12'), part('PLACE | WEIGHT', 'Hall | 7'), undefined],
  ['not what stands in other places', part('Chair | 4 | 12'), part('Lamp@60 | 7@160'), undefined],
])('joins what belongs to one table: %s', (_, above, below, expected) => {
  const [table, ...others] = withoutGaps([above, { ...below, y0: 12, y1: 22 }]);
  const places = table?.rows.map((row) =>
    row.map(({ column, columns }) => `${column}${'+'.repeat(columns - 1)}`).join(' '),
  );
  expect(others.length > 0 ? undefined : places?.join(', ')).toBe(expected);
});
