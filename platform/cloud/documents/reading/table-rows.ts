import { around, widthOf } from './area';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { cellsOf } from './table-columns';
import type { Column } from './table-columns';
import { wraps } from './wrapped-lines';

/** The words of each cell, by row and column. */
export type Rows = Word[][][];

/** By how much lower the next line of a text is at least, in sizes of a letter. */
const SHIFT = 0.75;
/** By how much the lines of a text may differ in their distance. */
const WIDER = 1.2;

/** The rows of a table without drawn lines: some take several lines of text. */
export const rowsOf = (lines: readonly Line[], columns: readonly Column[]): Rows =>
  joinWrapped(joinShifted(lines, columns), columns.length);

/** Lines closer than text can be are of one row: an amount stands beside the middle of two lines. */
function joinShifted(lines: readonly Line[], columns: readonly Column[]): Rows {
  const rows: Rows = [];
  let last: Line | undefined;
  for (const line of lines) {
    const cells = cellsOf(line, columns);
    const row = rows.at(-1);
    const size = Math.min(...line.words.map((word) => word.size));
    if (row && last && line.y1 - last.y1 < size * SHIFT) cells.forEach((cell, column) => row[column]?.push(...cell));
    else rows.push(cells);
    last = line;
  }
  return rows;
}

/** A row goes on where a text had no more room in its column. */
function joinWrapped(lines: Rows, columnCount: number): Rows {
  const cellsIn = (column: number): Word[][] => lines.flatMap((line) => (line[column]?.length ? [line[column]] : []));
  const widths = Array.from({ length: columnCount }, (_, column) => widthOf(around(cellsIn(column).flat())));
  const pitches = Array.from({ length: columnCount }, (_, column) => {
    const bottoms = cellsIn(column).map((cell) => around(cell).y1);
    return Math.min(...bottoms.slice(1).map((bottom, index) => bottom - (bottoms[index] ?? 0)));
  });
  const rows: Rows = [];
  let last: Word[][] = [];
  for (const line of lines) {
    const row = rows.at(-1);
    const filled = line.flatMap((cell, column) => (cell.length > 0 ? [column] : []));
    const isRest =
      row &&
      filled.length < row.filter((cell) => cell.length > 0).length &&
      filled.every((column) => {
        const before = around(linesOf(last[column] ?? []).slice(-1));
        const next = line[column]?.[0];
        const isClose = (next?.y1 ?? 0) - before.y1 < (pitches[column] ?? 0) * WIDER;
        return isClose && isSentence(last[column] ?? [], next) && wraps(before, next, widths[column] ?? 0);
      });
    if (isRest) filled.forEach((column) => row[column]?.push(...(line[column] ?? [])));
    else rows.push(line.map((cell) => [...cell]));
    last = line;
  }
  return rows;
}

/** Entries of one word each are no text, nor is an amount. */
const isSentence = ([first, second]: readonly Word[], next: Word | undefined): boolean =>
  !!first && /^\P{N}*\p{L}/u.test(first.text) && (!!second || /^\p{Ll}/u.test(next?.text ?? ''));
