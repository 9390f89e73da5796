import { expect, it } from 'vitest';
import { linesOf } from './lines';
import type { Word } from './lines';
import { openTable } from './open-tables';
import { partsOf } from './parts';
import { columnsIn, withParts } from './table-columns';

/** Rows of texts that begin at these places; those in capitals are bold. */
const rowsAt = (y: number, starts: readonly number[], rows: readonly string[][]): Word[] =>
  rows.flatMap((texts, row) =>
    texts.map((text, column): Word => {
      const [x0, y0] = [starts[column] ?? 0, y + row * 14];
      const font = { bold: text === text.toUpperCase() && /[A-Z]/.test(text), italic: false, family: 'Arial' };
      return { text, x0, x1: x0 + text.length * 5, y0, y1: y0 + 10, size: 10, order: row * 9 + column, font };
    }),
  );

const items = [
  ['ITEM', 'QTY', 'PRICE'],
  ['Paper', '3', '12.00'],
  ['Pencils', '5', '8.50'],
];

it('gives each cell of a row its ground, also where the grounds meet beside the middle of the white', () => {
  const lines = linesOf(rowsAt(100, [50, 300, 350], items)).map(withParts);
  const sides = [45, 285, 335, 380];
  const grounds = sides.slice(1).map((x1, index) => {
    return { x0: sides[index] ?? 0, x1, y0: 98, y1: 112, objects: [], color: '223344' };
  });
  const { table } = openTable({ lines, columns: columnsIn(lines) }, { across: [], down: [], grounds }, () => []);
  expect(table.rows.map(({ cells }) => cells.map(({ ground }) => !!ground))).toEqual([
    [true, true, true],
    [false, false, false],
    [false, false, false],
  ]);
  expect([...table.columns, table.x1]).toEqual(sides);
});

it('begins a table at bold heads, also below rows with bold names', () => {
  const facts = [
    ['BILL', 'DATE', '14 July'],
    ['Oakwood', 'ORDER', 'PO-77'],
    ['Salem', 'DUE', '28 July'],
  ];
  const words = [...rowsAt(100, [50, 270, 350], facts), ...rowsAt(150, [50, 300, 350], items)];
  expect(partsOf({ words, blocks: [] }).map(({ kind, lines }) => [kind, lines.length])).toEqual([
    ['table', 3],
    ['table', 3],
  ]);
});
