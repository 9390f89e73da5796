/*
 * Builds pages out of words and checks into which pieces columnsIn and partsOf divide them.
 * Running text comes from text(), which justifies its lines, and short entries from cells(), whose
 * words all keep the width of 'The', 15, whatever they say. Most tests compare only the areas of
 * the pieces, grouped by what stands beside each other, from the top down. The last tests but one
 * use partsOf to count or list the words themselves.
 */
import { expect, it } from 'vitest';
import { around } from '../../area';
import type { Area } from '../../area';
import type { Word } from '../lines';
import { columnsIn, partsOf } from './parts';
import type { Part } from './parts';

const SIZE = 10;
const PITCH = 12;
const LETTER = 5;
const font = { bold: false, italic: false, family: 'Arial' };
const PROSE = 'The survey of the harbour was finished in October, and all that is due for the year was paid by then. ';

/** Justified text that begins at another word each time. */
function text(x: number, y: number, width: number, lineCount: number, from = 0): Word[] {
  // The sentence has 102 characters with its last blank, and the widest line here takes 100, so
  // one copy for each line is enough and one is left over for the words that `from` skips.
  const source = PROSE.repeat(lineCount + 1)
    .split(' ')
    .slice(from);
  return Array.from({ length: lineCount }, (_, line) => {
    let letters = 0;
    // Finds the first word that no longer fits; the index counts the blanks before it. At a width
    // of 240 a line takes 48 letters: up to 'in' it has 34 + 7 = 41, and 'October,' would make 42
    // + 8 = 50.
    const end = source.findIndex((word, index) => (letters += word.length) + index > width / LETTER);
    // Taking the words out of the source lets the next line go on where this one ends.
    const texts = source.splice(0, end);
    // What the letters leave is shared among the blanks: for that line (240 - 170) / 7 = 10.
    const blank = (width - texts.join('').length * LETTER) / (texts.length - 1);
    // One blank before the start, so that the first word begins at x itself.
    let x1 = x - blank;
    return texts.map((word): Word => {
      const x0 = x1 + blank;
      x1 = x0 + word.length * LETTER;
      return { text: word, x0, x1, y0: y + line * PITCH, y1: y + line * PITCH + SIZE, size: SIZE, font };
    });
  }).flat();
}

/** Short texts below each other. */
const cells = (x: number, y: number, texts: readonly string[], pitch = PITCH): Word[] =>
  texts.flatMap((entry, row) =>
    text(x, y + row * pitch, 500, 1)
      .slice(0, 1)
      .map((word) => ({ ...word, text: entry })),
  );

const columnsOf = (words: readonly Word[], blocks: readonly Area[] = []): Area[][] =>
  columnsIn({ words, blocks: blocks.map((area) => ({ kind: 'figure', ...area, words: [] })) }).map((pieces) =>
    pieces.map((piece) => around([piece])),
  );

const left = text(50, 100, 240, 30);
/**
 * Another first word keeps the lines from breaking as they do at the left. The columns reach from
 * 50 to 290 and from 310 to 550, with 20 between them.
 */
const right = text(310, 100, 240, 28, 7);

it('finds columns between a title and a figure that lie across', () => {
  const title = text(100, 40, 400, 2);
  const figure = { x0: 60, x1: 540, y0: 480, y1: 600 };
  const below = [text(50, 620, 240, 8), text(310, 620, 240, 8, 3)];
  expect(columnsOf([...title, ...left, ...right, ...below.flat()], [figure])).toEqual([
    [around(title)],
    [around(left), around(right)],
    [figure],
    below.map(around),
  ]);
});

it('lets a long line stand out into the space between columns', () => {
  // The word now ends at 308 and leaves 2 of the 20 free at its height.
  const long = left.map((word, index) => (index === 100 ? { ...word, x1: 308 } : word));
  expect(columnsOf([...long, ...right])).toHaveLength(1);
  expect(columnsOf([...long, ...right])[0]).toHaveLength(2);
});

it('goes on past a line whose blanks are nearly as wide as the space between columns', () => {
  const column = (x0: number): Word[] =>
    left.flatMap((word, index) => {
      const row = Math.floor(index / 10);
      const place = index % 10;
      // The tenth line has nine words over the same width. Its blanks are 220 / 8 - 20 = 7.5 wide,
      // those of other lines about 4.4, and the space between the columns is 299 - 290 = 9.
      const count = row === 9 ? 9 : 10;
      const at = x0 + (place * 220) / (count - 1);
      const y0 = 100 + row * PITCH;
      const y1 = 100 + row * PITCH + SIZE;
      // One of them has a paragraph that begins beside running text.
      const text = index === x0 ? 'Word' : 'word';
      // Keeps twenty lines and drops the tenth word where there are nine. With 200 words kept,
      // only the left column has one at the index of its x0, 50, which begins its sixth line.
      return row > 19 || place === count ? [] : [{ ...word, text, x0: at, x1: at + 20, y0, y1 }];
    });
  expect(columnsOf([...column(50), ...column(299)])).toEqual([[around(column(50)), around(column(299))]]);
});

it('finds the three columns of a newsletter', () => {
  // Columns of 155 at steps of 170 leave 15 between them.
  const columns = [0, 1, 2].map((column) => text(50 + column * 170, 100, 155, 20, column * 5));
  expect(columnsOf(columns.flat())).toEqual([columns.map(around)]);
});

const ROWS = [0, 1, 2, 3, 4, 5, 6, 7];

// Each of these has clear white between its columns, the last one as much as real text columns
// have. What tells it apart are its rows: they begin 60 apart and leave 14 or 26 white, while
// their lines leave 2.
it.each([
  [
    'short cells',
    [
      cells(50, 100, ROWS.map(String)),
      cells(
        300,
        100,
        ROWS.map((row) => `${row},50`),
      ),
    ],
  ],
  [
    'explained entries',
    [
      cells(
        50,
        100,
        ROWS.map((row) => `option ${row}`),
        2 * PITCH,
      ),
      text(200, 100, 350, 16),
    ],
  ],
  [
    'rows of running text',
    [50, 310].map((x) => ROWS.flatMap((row) => text(x, 100 + row * 60, 240, 3 + (row % 2), row))),
  ],
])('takes a table with %s for no text columns', (_, columns) => {
  expect(columnsOf(columns.flat())).toEqual([[around(columns.flat())]]);
});

it('keeps an address together that goes on below the one beside it', () => {
  const addresses = [
    cells(50, 100, ['Helen Marsh', 'Boat builder', '12 Harbour Road', 'Bristol', '0117 496 0123', 'Open on Mondays']),
    cells(350, 106, ['Invoice', 'Number 17', 'Paid'], 13),
  ];
  const parts = partsOf({ words: addresses.flat(), blocks: [] });
  const pieces = parts.flatMap((part) => (part.kind === 'beside' ? part.pieces : []));
  expect([parts.length, ...pieces.map(({ words }) => words.length)]).toEqual([1, 6, 3]);
});

it('keeps a line once that stands between two others with texts beside them', () => {
  const words = [
    ...cells(50, 100, ['Helen Marsh', '12 Harbour Road', 'Bristol'], 14),
    ...cells(200, 104, ['Invoice', 'Paid'], 28),
  ];
  const parts = partsOf({ words, blocks: [] });
  const wordsOf = (part: Part): readonly Word[] =>
    part.kind === 'beside' ? part.pieces.flatMap((piece) => piece.words) : part.lines.flatMap((line) => line.words);
  // Sorted texts show a word that is lost or taken twice, whatever the order of the parts.
  expect(
    parts
      .flatMap(wordsOf)
      .map((word) => word.text)
      .sort(),
  ).toEqual(words.map((word) => word.text).sort());
});

it('parts a page with thousands of lines before anybody loses patience', () => {
  // This makes 6000 words, and comparing each with each would take 36 million steps. No time is
  // measured; only the limit of the test runner can fail it for being slow.
  const rows = Array.from({ length: 2000 }, (_, row) => String(row));
  const words = [50, 200, 300].flatMap((x) => cells(x, 100, rows));
  expect(columnsOf(words)).toEqual([[around(words)]]);
});
