import { expect, it } from 'vitest';
import type { Figure, Table } from '../reading/texts/blocks';
import { sheetCell } from './sheet-cells';

it('shows a picture that has a text beside it in its cell', () => {
  const area = { x0: 50, x1: 80, y0: 100, y1: 120 };
  const font = { bold: false, italic: false, family: 'Arial' };
  const word = { ...area, text: 'Quay', size: 10, font };
  const figure: Figure = { ...area, kind: 'figure', words: [] };
  const cells = [[figure], [{ ...area, kind: 'turned' as const, word }]].map((blocks, column) => ({
    ...{ column, columns: 1, rows: 1, strokes: {}, blocks },
  }));
  const table: Table = { ...area, kind: 'table', columns: [50, 90], rows: [{ ...area, cells }], isLayout: true };
  const picture = { ...area, type: 'png' as const, data: Buffer.alloc(0) };
  const cell = sheetCell([table], new Map([[figure, picture]]));
  expect(cell).toMatchObject({ text: 'Quay', pictures: [{ picture }] });
});
