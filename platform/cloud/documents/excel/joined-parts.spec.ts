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
      return { ...area, column, columns: 1, rows: 1, text, lines: [[word]], pictures: [], align: 'left', indent: 0 };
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

it('puts the line above a table over its columns, of which one may have no name', () => {
  const [table, ...others] = withoutGaps([
    part('ITEM | PRICE@200'),
    part('Chair | of oak | 12', 'Desk | of pine | 40'),
  ]);
  expect(table?.rows.map((row) => row.map(({ column, text }) => `${column} ${text}`).join(', '))).toEqual([
    '0 ITEM, 2 PRICE',
    '0 Chair, 1 of oak, 2 12',
    '0 Desk, 1 of pine, 2 40',
  ]);
  expect(others).toEqual([]);
});

/** A cell with all these words, as “text@left”. */
function inOne(...texts: string[]): SheetCell {
  const cells = texts.flatMap((text) => part(text).rows.flat());
  const [first] = cells as [SheetCell, ...SheetCell[]];
  const text = cells.map((cell) => cell.text).join(' ');
  return {
    ...first,
    x1: Math.max(...cells.map(({ x1 }) => x1)),
    text,
    lines: [cells.flatMap(({ lines }) => lines.flat())],
  };
}

const PRICES = part('Chair | 12 | 14 | 16', 'Desk | 40 | 42 | 44');

it.each([
  ['a line above the table', [{ ...part('-'), rows: [[inOne('Item@0', 'Old@100', 'New@200', 'price@222')]] }, PRICES]],
  [
    'a cell of its first row',
    [{ ...PRICES, rows: [[...part('Item').rows.flat(), inOne('Old@100', 'New@200', 'price@222')], ...PRICES.rows] }],
  ],
])('parts the names of columns that stand together in %s', (_, parts) => {
  const [table, ...others] = withoutGaps(parts);
  expect(table?.rows[0]?.map(({ column, text }) => `${column} ${text}`)).toEqual(['0 Item', '1 Old', '2 New price']);
  expect(others).toEqual([]);
});

it('leaves a sentence above a table whole', () => {
  const sentence = { ...part('-'), rows: [[inOne('All@0', 'prices@22', 'in@44', 'pounds@66', 'and@88', 'pence@110')]] };
  expect(withoutGaps([sentence, PRICES])).toHaveLength(2);
});
