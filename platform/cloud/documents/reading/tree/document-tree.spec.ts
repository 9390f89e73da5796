/*
 * Draws small PDF documents, reads them back and compares the blocks, rows and words that come out
 * with what was drawn. Most cases go through `read`, which takes one page to its content and its
 * blocks in reading order; `rowsOver` takes several pages and returns the rows of the first table,
 * to show what is joined across them. Heights given to the drawing helpers run from the top of the
 * page downwards. The content of a page is read while the document is open, and the tree can be
 * built from it after closing.
 */
import { PDFDocument, rgb } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { PdfDocument } from '../../pdfium';
import { drawnDocument, grid, textRows } from '../../testing/drawn-document';
import { figuresIn, textOf } from '../texts/blocks';
import type { Block } from '../texts/blocks';
import { documentTree } from './document-tree';
import { readPage } from '../pages/page-content';
import type { PageContent } from '../pages/page-content';

type Drawn = Parameters<typeof drawnDocument>[0][number];

async function read(page: Drawn): Promise<{ content: PageContent; blocks: Block[] }> {
  const document = PdfDocument.open(await drawnDocument([page]));
  const content = document.page(0, readPage);
  document.close();
  // Flattened twice: a page has parts from top to bottom, a part has columns side by side. What is
  // left is one list of blocks, so a text that was torn from its table shows as a block more.
  const parts = documentTree([content]).pages.flatMap((tree) => tree.parts.flat());
  return { content, blocks: parts.flatMap((column) => column.blocks) };
}

const ITEMS = [
  [['Harbour pilot, from the outer', 'lightship to quay three', 'and back'], '2', '129.50'],
  [['Tug'], '1', '240.00'],
  [['Mooring, three lines', 'at night'], '4', '15.00'],
  [['Fresh water', 'per ton'], '12', '3.20'],
] as const;

it.each([
  ['above', 0],
  ['in the middle', 0.5],
  ['below', 1],
])('takes what stands between two lines for one row, with its amounts %s', async (_, place) => {
  const texts: [number, number, string, number][] = [
    [50, 90, 'Item', 10],
    [300, 90, 'Count', 10],
    [400, 90, 'Price', 10],
  ];
  const lines: [number, number, number, number][] = [[50, 96, 500, 96]];
  let y = 96;
  for (const [item, count, price] of ITEMS) {
    // Moves the amounts along the lines of their item. For three lines and a place of 0.5 they
    // stand at y + 24, level with the second; for two lines at y + 18, level with neither. An item
    // of one line gives y + 12 for each place.
    const beside = y + 12 + place * (item.length - 1) * 12;
    texts.push(...item.map((text, line): [number, number, string, number] => [50, y + 12 + line * 12, text, 10]));
    texts.push([300, beside, count, 10], [400, beside, price, 10]);
    // Three lines take 3 * 12 + 6 = 42, so the line below the first item is drawn at 138.
    y += item.length * 12 + 6;
    lines.push([50, y, 500, y]);
  }
  const { blocks } = await read({ texts, lines });
  const [table] = blocks;
  expect(blocks).toHaveLength(1);
  // If the block is no table, this is `false`, which equals no list of rows: the comparison then
  // fails instead of being passed over.
  expect(table?.kind === 'table' && table.rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks)))).toEqual([
    ['Item', 'Count', 'Price'],
    ...ITEMS.map(([item, ...others]) => [item.join('\n'), ...others]),
  ]);
});

it('parts the cells of a drawn table where only texts show its columns, or amounts its rows', async () => {
  const rows = [
    ['County', 'Sites', 'Area', 'Change'],
    ['Kent', '1,204', '98.5', '3.1'],
    ['Surrey', '87', '1,200.0', '12.9'],
    ['Essex', '355', '7.4', '0.2'],
  ];
  const places = [60, 200, 300, 400];
  const tableOf = async (page: Drawn): Promise<string[][]> => {
    const [table] = (await read(page)).blocks;
    return table?.kind === 'table' ? table.rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks))) : [];
  };
  const texts = rows.flatMap((row, at) =>
    row.map((text, column): [number, number, string, number] => [places[column] ?? 0, 115 + at * 20, text, 10]),
  );
  // One box from 50 to 500 with four rows of 20: the drawn lines give the rows, and just the
  // places of the texts tell the four columns.
  expect(await tableOf({ texts, lines: grid([50, 500], 100, 4, 20) })).toEqual(rows);
  const sums: typeof texts = [
    [60, 112, 'Subtotal', 10],
    [300, 112, '£ 100.00', 10],
    [60, 124, 'Tax', 10],
    [300, 124, '£ 19.00', 10],
  ];
  // Three upright lines from 100 to 130 make two cells without a line between Subtotal and Tax.
  // The two amounts below each other have to show that there are two rows.
  const box: [number, number, number, number][] = [50, 250, 500].map((x) => [x, 100, x, 130]);
  expect(await tableOf({ texts: sums, lines: [...box, [50, 100, 500, 100], [50, 130, 500, 130]] })).toEqual([
    ['Subtotal', '£ 100.00'],
    ['Tax', '£ 19.00'],
  ]);
});

it('keeps a flag in the cell of a table, however few parts it has', async () => {
  const page = await drawnDocument([{ texts: [[60, 115, 'Ukraine']], lines: grid([50, 200, 350], 100, 2, 40) }]);
  const file = await PDFDocument.load(page);
  // pdf-lib measures y from the foot of the page. The lower rectangle ends at 702 + 15 = 717,
  // where the upper one begins, so the two touch and count as one figure, although two parts are
  // fewer than `FIGURES.leastParts`.
  file.getPage(0).drawRectangle({ x: 210, y: 717, width: 45, height: 15, color: rgb(0, 0.3, 0.7) });
  file.getPage(0).drawRectangle({ x: 210, y: 702, width: 45, height: 15, color: rgb(1, 0.8, 0) });
  const document = PdfDocument.open(await file.save());
  const { pages } = documentTree([document.page(0, readPage)]);
  document.close();
  expect(figuresIn(pages.flatMap(({ parts }) => parts.flat().flatMap(({ blocks }) => blocks)))).toHaveLength(1);
});

it('parts the rows between two drawn lines that only part groups of them', async () => {
  const group = ['Name', 'Street', 'Town', 'Phone', 'Mail'].map((name) => [name, `${name} of the owner`]);
  // Five rows 15 apart fit into each drawn row of 80: their texts run from y + 12 to y + 72. The
  // two drawn rows must therefore give ten.
  const texts = [100, 180].flatMap((y) => textRows([60, 200], y + 12, group, 15));
  const { blocks } = await read({ texts, lines: grid([50, 190, 500], 100, 2, 80) });
  const rows = blocks.flatMap((block) => (block.kind === 'table' ? block.rows : []));
  expect(rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks)))).toEqual([...group, ...group]);
});

it('takes the side of a box for no underline, however close to its letters it is', async () => {
  const { content } = await read({
    texts: [
      [52, 113, 'Harbour', 12],
      [52, 213, 'Harbour', 12],
    ],
    lines: [...grid([50, 98], 101, 1), [52, 215, 96, 215]],
  });
  // The second word is the counterpart: a line of its own, 2 points below where the text is set,
  // is still an underline. Without it, the case would also pass if underlines were never found.
  expect(content.words.map(({ line }) => line)).toEqual([undefined, 'under']);
});

it('reads a notice upright whose foot has many small strips to tear off', async () => {
  // Twelve strips of three words outnumber the seven upright words by far, so a count of words
  // alone would turn the page. The upright ones are much larger, and they alone are expected in
  // the content.
  const turned = Array.from({ length: 12 }, (_, strip): [number, number, string] => [
    60 + strip * 35,
    700,
    'Call 555 0123',
  ]);
  const { content } = await read({
    texts: [
      [50, 100, 'Bath for sale', 48],
      [50, 160, 'As good as new', 30],
    ],
    turned,
  });
  expect(content.words.map(({ text }) => text).join(' ')).toBe('Bath for sale As good as new');
});

it('parts the head of a table from its first row where only its ground ends between them', async () => {
  const rows = [
    ['Item', 'Price'],
    ['Tug', '240.00'],
    ['Pilot', '129.50'],
  ];
  // Leaves out what runs level at 116, the line below the head. Upright lines pass, since their
  // two heights differ. The ground from 100 to 116 is then the one sign of where the head ends.
  const lines = grid([50, 250, 400], 100, rows.length).filter(([, y0, , y1]) => y0 !== 116 || y1 !== 116);
  const { blocks } = await read({ texts: textRows([55, 255], 112, rows), lines, grounds: [[50, 100, 400, 116]] });
  const [table] = blocks;
  const found = table?.kind === 'table' ? table.rows.map(({ cells }) => cells) : [];
  expect(found.map((cells) => cells.map((cell) => textOf(cell.blocks)))).toEqual(rows);
  // The ground has to stay with the head; a ground on a later row would mean that the rows were
  // parted elsewhere.
  expect(found.map(([cell]) => !!cell?.ground)).toEqual([true, false, false]);
});

it('gives each name of a list its row, where lines part only the amounts beside it', async () => {
  const rows = ['Salaries', 'Travel', 'Rent', 'Insurance', 'Printing'].map((name, row) => [name, `${row + 1}40.00`]);
  // On the left one cell 5 * 16 = 80 high holds the five names, on the right each amount has a
  // cell of 16. The rows of the right side have to part the left cell too.
  const lines = [...grid([50, 250], 100, 1, rows.length * 16), ...grid([250, 400], 100, rows.length)];
  const { blocks } = await read({ texts: textRows([55, 255], 112, rows), lines });
  const [table] = blocks;
  expect(table?.kind === 'table' && table.rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks)))).toEqual(
    rows,
  );
});

it.each([
  {
    what: 'two amounts in one cell, since a line is missing',
    starts: [55, 255],
    lines: grid([50, 250, 400], 100, 4).filter(([, y0, , y1]) => y0 !== 132 || y1 !== 132),
  },
])('reads the rows of a table with $what', async ({ starts, lines }) => {
  const rows = [
    ['Item', 'Price', 'Unit', 'Stock', 'Place'],
    ['Tug', '240.00', 'day', '2', 'Quay'],
    ['Pilot', '129.50', 'hour', '4', 'Lock'],
    ['Rope', '12.00', 'm', '90', 'Shed'],
  ].map((row) => row.slice(0, starts.length));
  const { blocks } = await read({ texts: textRows(starts, 112, rows), lines });
  expect(blocks).toHaveLength(1);
  const [table] = blocks;
  expect(table?.kind === 'table' && table.rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks)))).toEqual(
    rows,
  );
});

it('takes texts in the middle of taller ones for the rows of a table', async () => {
  const rows = [
    ['Lesson', ['Ten hours for children, in', 'groups of at most eight'], '85.00'],
    ['Family', ['Two adults and their', 'children on one day'], '21.50'],
    ['Season', ['One person from May on,', 'not on days with races'], '140.00'],
  ] as const;
  const texts = rows.flatMap(([name, lines, price], row): [number, number, string, number][] => {
    // No lines are drawn here. Name and price stand 6 below the first line of the middle text and
    // 6 above its second, level with neither. Lines within a row are 12 apart, but 20 lie between
    // the last line of a row and the first of the next.
    const y = 100 + row * 32;
    return [
      [50, y + 6, name, 10],
      [400, y + 6, price, 10],
      ...lines.map((line, index): [number, number, string, number] => [150, y + index * 12, line, 10]),
    ];
  });
  const { blocks } = await read({ texts });
  const [table] = blocks;
  expect(table?.kind === 'table' && table.rows.map(({ cells }) => cells.map((cell) => textOf(cell.blocks)))).toEqual(
    rows.map(([name, lines, price]) => [name, lines.join('\n'), price]),
  );
});

it('draws the short lines above a total where they are, and the one below it at its foot', async () => {
  const rows = [
    ['Tug', '240.00', '12.50'],
    ['Pilot', '129.50', '10.00'],
    ['Rope', '130.50', '27.50'],
    ['Total', '500.00', '50.00'],
  ];
  const lines = [
    [198, 151, 238, 151],
    [298, 151, 338, 151],
    [50, 168, 340, 168],
  ] as const;
  const { blocks } = await read({ texts: textRows([50, 200, 300], 112, rows), lines });
  const [table] = blocks;
  const found = table?.kind === 'table' ? table.rows.map(({ cells }) => cells.map(({ strokes }) => strokes)) : [];
  // A stroke along part of a cell gives the x where it begins, one along the whole side `true`,
  // and none `false`. The lines at 151 thus belong to the foot of the Rope row, above the total.
  expect(found.map((cells) => cells.map(({ bottom }) => bottom?.part?.x0 ?? !!bottom))).toEqual([
    [false, false, false],
    [false, false, false],
    [false, 198, 298],
    [true, true, true],
  ]);
  // The short lines must not squeeze a row: each stays higher than the size of its letters.
  expect(table?.kind === 'table' && table.rows.every(({ y0, y1 }) => y1 > y0 + 10)).toBe(true);
});

it('takes the ground of a row for none that a marker drew, however close to its texts it ends', async () => {
  const rows = [
    ['Tug', '240.00'],
    ['Total', '240.00'],
  ];
  // The ground below has the very sides of the second drawn row, 116 to 132 and 50 to 185, which
  // tells it from a marker's.
  const lines = grid([50, 150, 185], 100, rows.length);
  const { content } = await read({ texts: textRows([51, 152], 112, rows), lines, grounds: [[50, 116, 185, 132]] });
  expect(content.words.some(({ isMarked }) => isMarked)).toBe(false);
});

it('takes the middle of a ground for none that a marker drew, whose other pieces stand beside the text', async () => {
  const [left, middle, right] = [
    [50, 116, 56, 132],
    [56, 116, 81, 132],
    [81, 116, 150, 132],
  ] as const;
  const isMarked = async (grounds: Drawn['grounds']): Promise<boolean> =>
    (await read({ texts: [[57, 128, 'Total']], ...(grounds && { grounds }) })).content.words[0]?.isMarked === true;
  // The three pieces share their edges at 56 and 81 and so form one ground. The middle one is
  // drawn last, and alone it does count as marked, as the next line shows.
  expect(await isMarked([left, right, middle])).toBe(false);
  expect(await isMarked([middle])).toBe(true);
});

it('keeps a large letter apart that begins a chapter, and the lines beside it in their order', async () => {
  const texts = [
    [50, 132, 'T', 46],
    [84, 106, 'he survey of the harbour was', 10],
    [84, 119, 'finished in October, and all the', 10],
    [84, 132, 'dues of the year are paid by now.', 10],
  ] as const;
  const { blocks } = await read({ texts });
  // The blank after “T” is expected: the large letter stays a text of its own and is not joined to
  // “he”. It stands level with the third line, so sorting by height alone would put it too late.
  expect(textOf(blocks).replace(/\s+/g, ' ')).toBe(texts.map(([, , text]) => text).join(' '));
});

const page = (rows: string[][]): Drawn => ({
  texts: textRows([55, 255], 72, rows),
  lines: grid([50, 250, 400], 60, rows.length),
});

/** The first table of a document. */
async function rowsOver(...drawn: Drawn[]): Promise<string[][]> {
  const document = PdfDocument.open(await drawnDocument(drawn));
  // All pages are read before closing. Rows that go on over a page are moved into the table before
  // them, so the first table holds them all; if the join fails, the rows of later pages are absent
  // here.
  const contents = drawn.map((_, index) => document.page(index, readPage));
  document.close();
  const [table] = documentTree(contents).pages.flatMap(({ parts }) => parts.flat().flatMap(({ blocks }) => blocks));
  return table?.kind === 'table' ? table.rows.map(({ cells }) => cells.map(({ blocks }) => textOf(blocks))) : [];
}

it('keeps a row without figures that opens a page, also where the page before has the same one', async () => {
  const week = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'].map((day) => [
    day,
    day === 'Sunday' ? 'closed' : '9 to 17',
  ]);
  const head = ['Day', 'Open'];
  // Monday follows the head here on purpose. A head is dropped row by row while a row without
  // figures equals the one at the same place on the page before; with Sunday in second place,
  // “Sunday, closed” would go along with the repeated head.
  const first = [head, ...week.slice(1), ...week, ...week, ...week, ...week, ...week];
  expect(await rowsOver(page(first), page([...week, ...week]))).toEqual([...first, ...week, ...week]);
  expect(await rowsOver(page(first), page([head, ...week]))).toEqual([...first, ...week]);
});

it('takes what the end of a page has cut off for the rest of its row', async () => {
  const rows = Array.from({ length: 40 }, (_, at) => [`Hall ${at}`, 'Booked by the rowing']);
  const next = ['Hall 40', 'Free'];
  const whole = [...rows.slice(0, -1), ['Hall 39', 'Booked by the rowing\nclub until May']];
  // “club” begins small and fills one cell, fewer than the two of Hall 39, so it is added to that
  // row. An empty row has nothing to go on with, and “Closed” begins a text of its own: both stay
  // rows.
  expect(await rowsOver(page(rows), page([['', 'club until May'], next]))).toEqual([...whole, next]);
  expect(await rowsOver(page(rows), page([['', ''], next]))).toEqual([...rows, ['', ''], next]);
  expect(await rowsOver(page(rows), page([['', 'Closed in May'], next]))).toEqual([
    ...rows,
    ['', 'Closed in May'],
    next,
  ]);
});

it('goes on with a list below the line at the foot of a page, also where its amounts begin elsewhere', async () => {
  const rows = Array.from({ length: 45 }, (_, at) => [`Berth ${at}`, `${at + 10}.50`]);
  // The foot returns on both pages and has to be left out first: if it were the last block of a
  // page, the table above it would count as ended. The amounts begin 20 points further left on the
  // second page, which still has to pass as the same column.
  const list = (x: number, own: string[][]): Drawn => ({
    texts: [...textRows([55, x], 72, own), [50, 800, 'Harbour office', 9]],
    lines: [[50, 790, 400, 790]],
  });
  expect(await rowsOver(list(255, rows.slice(0, 40)), list(235, rows.slice(40)))).toEqual(rows);
});
