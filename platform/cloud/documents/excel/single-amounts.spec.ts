import { expect, it } from 'vitest';
import { textOf } from '../reading/blocks';
import type { Row } from '../reading/blocks';
import type { Word } from '../reading/lines';
import { paragraphsOf } from '../reading/paragraphs';
import { withSingleAmounts } from './single-amounts';

const FONT = { family: 'Arial', bold: false, italic: false };

/** Each cell as its lines, which stand twelve points below each other. */
const rowOf = (...cells: string[][]): Row => ({
  ...{ y0: 0, y1: 99 },
  cells: cells.map((lines, column) => {
    const words = lines.map((text, line): Word => {
      const [x0, y0] = [column * 100, line * 12];
      return { text, x0, x1: x0 + 60, y0, y1: y0 + 10, size: 10, order: line, font: FONT };
    });
    return { column, columns: 1, rows: 1, strokes: {}, blocks: paragraphsOf(words) };
  }),
});

it.each([
  [
    'has a row for each amount',
    [
      ['Subtotal', 'Tax'],
      ['100.00', '19.00'],
    ],
    [
      ['Subtotal', '100.00'],
      ['Tax', '19.00'],
    ],
  ],
  ['keeps a long text beside its amount', [['Chair', 'of oak'], ['100.00']], [['Chair\nof oak', '100.00']]],
])('%s', (_, cells, expected) => {
  const rows = withSingleAmounts(rowOf(...cells), cells.length, ({ words }) => /\.\d\d$/.test(words[0]?.text ?? ''));
  expect(rows.map((row) => row.cells.map(({ blocks }) => textOf(blocks)))).toEqual(expected);
});
