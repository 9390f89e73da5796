import { median } from '../usual-values';
import { around, heightOf, widthOf } from './area';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { cellsOf } from './table-columns';
import type { Column as Side } from './table-columns';
import { TABLES } from './tolerances';

/** The words of each cell, by row and column. */
export type Rows = Word[][][];

/** By how much lower the next line of a text is at least, in sizes of a letter. */
const SHIFT = 0.75;
/** By how much the lines of a text may differ in their distance. */
const WIDER = 1.2;
/** By how much closer to its row than to the next one a line stands, in heights of it. */
const CLOSER = 0.2;

/** The rows of a table without drawn lines: some take several lines of text. */
export const rowsOf = (lines: readonly Line[], columns: readonly Side[]): Rows =>
  joinWrapped(joinShifted(lines, columns), columns.length);

/** Lines closer than text can be are of one row: an amount stands beside the middle of two lines. */
function joinShifted(lines: readonly Line[], columns: readonly Side[]): Rows {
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

interface Column {
  width: number;
  /** The least distance between two of its lines. */
  pitch: number;
  /** Whether it holds texts, beside what they are about. */
  isText: boolean;
}

/** A row goes on where a text does: the next word had no room in its column, or it stands closer than the next row. */
function joinWrapped(lines: Rows, columnCount: number): Rows {
  const columns = Array.from({ length: columnCount }, (_, column): Column => {
    const cells = lines.flatMap((line) => (line[column]?.length ? [line[column]] : []));
    const bottoms = cells.map((cell) => around(cell).y1);
    return {
      width: widthOf(around(cells.flat())),
      pitch: Math.min(...bottoms.slice(1).map((bottom, index) => bottom - (bottoms[index] ?? 0))),
      isText: column > 0 && median(cells.map((cell) => cell.length)) >= TABLES.textWords,
    };
  });
  const rows: Rows = [];
  lines.forEach((line, index) => {
    const row = rows.at(-1);
    const filled = line.flatMap((cell, column) => (cell.length > 0 ? [column] : []));
    const isShorter = filled.length < (row?.filter((cell) => cell.length > 0).length ?? 0);
    const isClose = filled.length === 1 && isShorter && isCloser(lines[index - 1], line, lines[index + 1]);
    const isRest = filled.every((at) => {
      const [column, above = [], [next] = []] = [columns[at], row?.[at], line[at]];
      if (!column || !next || above.length === 0) return false;
      if (isClose || (column.isText && filled.length === 1 && !isHeading(next, above))) return true;
      return isShorter && goesOn(lines[index - 1]?.[at] ?? [], next, column);
    });
    if (row && isRest) filled.forEach((column) => row[column]?.push(...(line[column] ?? [])));
    else rows.push(line.map((cell) => [...cell]));
  });
  return rows;
}

/** Whether a text had no more room in its column; entries of one word each are no text, nor is an amount. */
function goesOn(text: readonly Word[], next: Word, { width, pitch }: Column): boolean {
  const line = around(linesOf(text).slice(-1));
  const [first, second] = text;
  const isSentence = !!first && /^\P{N}*\p{L}/u.test(first.text) && (!!second || /^\p{Ll}/u.test(next.text));
  // Figures never go on below.
  const isFull = /^\P{N}*\p{L}\P{N}*$/u.test(next.text) && widthOf(line) + widthOf(next) + next.size * 0.25 > width;
  return isSentence && isFull && next.y1 - line.y1 < pitch * WIDER;
}

/** Whether this word is larger or bolder than the text above it. */
const isHeading = (word: Word, above: readonly Word[]): boolean =>
  above.every(({ size, font }) => size < word.size - 1 || (word.font.bold && !font.bold));

/** Whether a line stands closer to the one above than to the next. */
function isCloser(...lines: readonly (Word[][] | undefined)[]): boolean {
  const [above, line, next] = lines.map((cells) => cells && around(cells.flat()));
  return !!above && !!line && !!next && next.y0 - line.y1 > line.y0 - above.y1 + heightOf(line) * CLOSER;
}
