/*
 * Lays out words at chosen places and checks how these are parted into tables, rows and cells.
 * Most tests send the words through linesOf and stretchesOf and compare the texts of the cells,
 * where an empty string stands for a cell without words. Two tests go on to openTable for sides,
 * grounds and strokes, and three hand rowsOf words that are already sorted by column. A letter is
 * 5 wide and a text 10 high, so the white between any two texts follows from the numbers in a
 * test.
 */
import { expect, it } from 'vitest';
import { joinWords, linesOf } from '../lines';
import type { Line, Word } from '../lines';
import { openTable } from './open-tables';
import { stretchesOf } from './stretches';
import type { Stretch } from './stretches';
import { rowsOf } from './table-rows';

/** Rows of texts that begin at these places; those in capitals are bold. */
const rowsAt = (y: number, starts: readonly number[], rows: readonly string[][]): Word[] =>
  rows.flatMap((texts, row) =>
    texts.map((text, column): Word => {
      const x0 = starts[column] ?? 0;
      // Rows begin 14 apart and are 10 high, which leaves 4 of white between them.
      const y0 = y + row * 14;
      // A number equals its own upper case, so a letter is asked for as well; otherwise '12.00'
      // would be bold like 'PRICE'.
      const font = { bold: text === text.toUpperCase() && /[A-Z]/.test(text), italic: false, family: 'Arial' };
      return { text, x0, x1: x0 + text.length * 5, y0, y1: y0 + 10, size: 10, font };
    }),
  );

const items = [
  ['ITEM', 'QTY', 'PRICE'],
  ['Paper', '3', '12.00'],
  ['Pencils', '5', '8.50'],
];

it('gives each cell of a row its ground, also where the grounds meet beside the middle of the white', () => {
  const lines = linesOf(rowsAt(100, [50, 300, 350], items));
  // Only the white from 85, where 'Pencils' ends, to 300 is free in all rows. Its middle would be
  // 192.5, but a ground begins at 285 and wins. In the second white, from 315 to 350, the ground
  // at 335 wins over 332.5.
  const sides = [45, 285, 335, 380];
  const grounds = sides.slice(1).map((x1, index) => {
    // From 98 to 112 a ground lies behind the names at 100 to 110, and it ends before the next row
    // begins at 114.
    return { x0: sides[index] ?? 0, x1, y0: 98, y1: 112, objects: [], color: '223344' };
  });
  const { table } = openTable(stretchesOf(lines)[0] as Stretch, { across: [], down: [], grounds }, () => []);
  expect(table.rows.map(({ cells }) => cells.map(({ ground }) => !!ground))).toEqual([
    [true, true, true],
    [false, false, false],
    [false, false, false],
  ]);
  // The outer sides come from the grounds too: the texts alone would reach from 50 to 375 only.
  expect([...table.columns, table.x1]).toEqual(sides);
});

const textsOf = (lines: readonly Line[]): string[][][] =>
  stretchesOf(lines).map(({ cells }) => cells.map((row) => row.map(joinWords)));

/** Amounts end at one place. */
const amountsAt = (y: number, ends: readonly number[], rows: readonly string[][]): Word[] =>
  rows.flatMap((texts, row) => {
    // The first column begins at 50, the others end at their place: '12.50' with the end 200
    // begins at 175.
    const starts = texts.map((text, column) => (column === 0 ? 50 : (ends[column - 1] ?? 0) - text.length * 5));
    // Each row has starts of its own, so rowsAt is called row by row. Empty texts are dropped,
    // since they would stay behind as words without width.
    return rowsAt(y + row * 14, starts, [texts]).filter(({ text }) => text);
  });

it('keeps the lines of an address in its column that stand beside nothing', () => {
  const rows = [
    ['Number', '2026-17'],
    ['Ordered by', 'Helen Marsh'],
    ['Address', '12 Harbour Road'],
    ['', 'Old Quay'],
    ['', 'Bristol'],
  ];
  // The sentence begins 24 below the address, while the rows leave 4 between them. It must not
  // become a row, so only the first stretch is compared.
  const words = [...amountsAt(100, [300], rows), ...rowsAt(190, [50], [['All prices are without tax']])];
  expect(textsOf(linesOf(words))[0]).toEqual(rows);
});

// No row has both an amount and a total. The two columns show only by the white from 200, where
// the amounts end, to 215, where the longest total begins.
it('gives totals a column of their own behind the amounts that they sum up', () => {
  const rows = [
    ['Dinner', '299.40', ''],
    ['Lunch', '115.55', ''],
    ['Receipts', '', '$414.95'],
    ['Gateway', '1,131.00', ''],
    ['Payments', '', '$1,131.00'],
  ];
  expect(textsOf(linesOf(amountsAt(100, [200, 260], rows)))).toEqual([rows]);
});

// The names begin at the left of their columns and the amounts end at the right. 'Debit' takes 150
// to 175 and '12.50' takes 175 to 200, so they touch without overlapping and still have to share a
// column.
it('puts amounts below their own names, which stand at the other side of the columns', () => {
  const names = ['Text', 'Debit', 'Credit', 'Balance'];
  // A row has either a debit or a credit, so these two columns never stand beside each other
  // except in the names.
  const rows = ['12.50', '', '31.00', '', '8.25', ''].map((debit, row) => [
    `Entry ${row}`,
    ...[debit, debit ? '' : `4${row}.75`, `1,0${row}0.00`],
  ]);
  const words = [...rowsAt(100, [50, 150, 205, 270], [names]), ...amountsAt(114, [200, 260, 330], rows)];
  expect(textsOf(linesOf(words))).toEqual([[names, ...rows]]);
});

it('keeps names with their columns that are longer than these', () => {
  const names = ['Article', 'Number sold', 'Number returned'];
  // Both numbers have one digit in each row: 'Number returned' reaches from 245 to 320, the digits
  // below it from 315 to 320 only. Forty such rows stand against the single row of names.
  const rows = Array.from({ length: 40 }, (_, row) => [`Number ${row + 10}`, `${(row % 7) + 1}`, `${(row % 5) + 2}`]);
  const words = [...amountsAt(100, [220, 320], [names]), ...amountsAt(114, [220, 320], rows)];
  expect(textsOf(linesOf(words))).toEqual([[names, ...rows]]);
});

it('puts a name above its column, although it begins and ends beside that', () => {
  const names = ['Age', 'Boxing, wrestling', 'Judo'];
  const rows = ['Under twelve', 'Under twenty', 'All others'].map((age, row) => [age, `${row + 3}`, `${row + 5}`]);
  // 'Boxing, wrestling' reaches from 128 to 213 and its digits from 168 to 173, so neither its
  // start nor its end lines up with the column.
  const words = [...rowsAt(100, [50, 128, 240], [names]), ...rowsAt(114, [50, 168, 248], rows)];
  expect(textsOf(linesOf(words))).toEqual([[names, ...rows]]);
});

it('parts names that stand close to each other, but no sentence above a table', () => {
  const rows = Array.from({ length: 6 }, (_, row) => [`Course ${row}`, `${row + 10}`, `${row + 20}`, `${row + 30}`]);
  const table = amountsAt(114, [200, 220, 240], rows);
  // The last three names are 5 apart, no more than a blank between two words. What parts them is
  // the table below, whose numbers have white at the same places.
  const names = ['Name', 'Mon', 'Tue', 'Wed'];
  expect(textsOf(linesOf([...rowsAt(100, [50, 185, 205, 225], [names]), ...table]))).toEqual([[names, ...rows]]);
  const sentence = 'Three of all these courses are full'.split(' ');
  // Each word begins after those before it and their blanks: 'of' stands at 50 + 6 * 5 = 80. The
  // blank between 'are' and 'full' falls on 200 to 205, right in the white between two columns of
  // numbers, and still must not part the sentence.
  const starts = sentence.map((_, at) => 50 + [...sentence.slice(0, at), ''].join(' ').length * 5);
  expect(textsOf(linesOf([...rowsAt(100, starts, [sentence]), ...table]))[0]).toEqual([[sentence.join(' ')]]);
});

it('parts tables below each other that have other columns', () => {
  const facts = ['Oakwood School', '12 Mill Lane', 'Salem'].map((text, row) => [text, `Number ${row}${row}1`]);
  const rows = ['Paper', 'Pencils', 'Glue', 'Ink'].map((text, row) => [text, `${row + 3}`, '12.00', `${row * 12}.50`]);
  // The facts end at 138 and the rows begin at 160. The second column of the facts, from 260 to
  // 310, lies across the white before the column at 280, so no common columns would fit both.
  const words = [...rowsAt(100, [50, 260], facts), ...rowsAt(160, [50, 180, 280, 380], rows)];
  expect(textsOf(linesOf(words))).toEqual([facts, rows]);
});

it('keeps a table whole whose centred texts line up nowhere', () => {
  const rows = Array.from({ length: 50 }, (_, row) => {
    // Numbers from 0 to 28 in mixed order change between one and two digits, so the centred texts
    // differ in where they begin and end.
    const votes = `${(row * 37) % 29}`;
    const isLeft = (row * 7) % 5 < 3;
    return [`S${row}`, votes, ...(isLeft ? [votes, ''] : ['', votes])];
  });
  const words = rows.flatMap((texts, row) => {
    // Half of the width, 2.5 for each letter, is taken off, which puts the middles at 60, 170, 280
    // and 390.
    const starts = texts.map((text, column) => 60 + column * 110 - text.length * 2.5);
    return rowsAt(100 + row * 14, starts, [texts]).filter(({ text }) => text);
  });
  expect(textsOf(linesOf(words))).toEqual([rows]);
});

it('parts rows that keep step, also where white stands around some of them', () => {
  const groups = [
    [
      ['Phone', '0117 496 0123'],
      ['Mail', 'office@harbour.example'],
      ['Web', 'www.harbour.example'],
    ],
    [['Tax number', '237/205/04418']],
    [
      ['Bank', 'Harbour Bank'],
      ['Account', '0910 2231 47'],
    ],
  ];
  // Between the groups the white is 12 and then 40, against 4 within them. Uneven white must
  // neither join nor add rows.
  const words = groups.map((rows, group) => rowsAt(100 + group * 50, [50, 150], rows));
  const columns = [50, 150].map((x) => words.flat().filter(({ x0 }) => x0 === x));
  expect(rowsOf(columns).map((row) => row.map(joinWords))).toEqual(groups.flat());
});

it('gives the name of a group a row of its own, also where the first of them stands closer to it', () => {
  const groups = [['Ambrel', 'Pell'], ['Yarl'], ['Gorn', 'Le Pol', 'Mirvel'], ['Norbit']];
  const rows = groups.flatMap((names, group) => [
    [`Harbour Light District ${group + 1}`, ...Array<string>(7).fill('')],
    ...[...names, 'Total:'].map((name, row) => [name, ...Array.from({ length: 7 }, (_, at) => `${row + 3}${at}4`)]),
  ]);
  let y = 100;
  const words = rows.map((row, at) => {
    // The name of a group follows after 25, its first row after 13 and further rows after 15. With
    // a height of 10 the name is thus 3 away from its first row, but the rows are 5 from each
    // other, so distance alone would join the wrong ones.
    y += row[1] ? (rows[at - 1]?.[1] ? 15 : 13) : 25;
    // The added 100 leaves the first column room for the names of the groups, which reach to 170;
    // the second begins at 200.
    return row.map((text, column) => (text ? rowsAt(y, [50 + column * 50 + (column && 100)], [[text]]) : []));
  });
  const columns = (words[0] ?? []).map((_, column) => words.flatMap((row) => row[column] ?? []));
  expect(rowsOf(columns).map((row) => row.map(joinWords))).toEqual(rows);
});

it('keeps the lines of a row together whose other texts stand beside the last one', () => {
  const lines = [
    { y: 100, text: 'A long description of the first' },
    { y: 112, text: 'thing, which goes on down here', price: '4.00' },
    { y: 134, text: 'The second thing is described' },
    { y: 146, text: 'here as well, in some more words', price: '5.00' },
    { y: 168, text: 'Short and all on one line', price: '6.00' },
  ].flatMap(({ y, text, price }) => {
    const words = text.split(' ');
    const starts = words.map((_, index) => 80 + [...words.slice(0, index), ''].join(' ').length * 5);
    // The number and the price stand on the last line of a description. Lines of one description
    // are 12 apart and descriptions 22, so the first line has to join the row below it.
    return linesOf(rowsAt(y, [...starts, 50, 300], [[...words, ...(price ? ['1', price] : [])]]));
  });
  const sides = [80, 300];
  // A word's column is the count of sides at or before its start: 50 gives 0, 80 gives 1 and 300
  // gives 2.
  const columns = [0, 1, 2].map((column) =>
    lines.flatMap(({ words }) => words.filter(({ x0 }) => sides.filter((side) => side <= x0).length === column)),
  );
  expect(rowsOf(columns).map((row) => row.map((cell) => cell.at(-1)?.text))).toEqual([
    ['1', 'here', '4.00'],
    ['1', 'words', '5.00'],
    ['1', 'line', '6.00'],
  ]);
});

it('leaves texts above a table alone that stand further away than its rows', () => {
  const texts = [['3.1 The rent consists of these parts:'], ...items];
  // The text ends at 90 and the names begin at 114, six times the white between the rows.
  const words = texts.flatMap((row, at) => rowsAt(at === 0 ? 80 : 100 + at * 14, [50, 300, 350], [row]));
  expect(textsOf(linesOf(words))).toEqual([[texts[0]], items]);
});

it('draws a line along a table whole, and alike in all cells where it ends within one', () => {
  const [stretch] = stretchesOf(linesOf(rowsAt(100, [50, 300, 350], items)));
  const line = (at: number, from: number, to: number) => ({ at, from, to, thickness: 1, color: '000000', objects: [] });
  // The first line runs past the texts at both ends and so sets the width of the table, 45 to 400.
  // The second begins at 60, within the first cell.
  const across = [line(97, 45, 400), line(112, 60, 400)];
  const { table } = openTable(stretch as Stretch, { across, down: [], grounds: [] }, () => []);
  const [head] = table.rows;
  expect([table.x0, table.x1]).toEqual([45, 400]);
  // A stroke without a part runs along the whole side. The lower line fills the second and third
  // cells, yet these get a part as well, so that the row looks alike.
  expect(head?.cells.map(({ strokes }) => [strokes.top?.part, !!strokes.bottom?.part])).toEqual([
    [undefined, true],
    [undefined, true],
    [undefined, true],
  ]);
});
