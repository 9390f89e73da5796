import { around, overlapAcross } from '../reading/area';
import { sum } from '../usual-values';
import { widthNeeded } from './cells';
import type { Part } from './parts';
import { isPlain } from './sheet-cells';
import type { SheetCell } from './sheet-cells';

/** In points. */
export const MIN_WIDTH = 12;
const MAX_WIDTH = 1300;
/** In points: by how much a table begins in a column at least. */
const EDGE = 3;
/** The share of what a text needs from which on a column becomes a little wider for it. */
const NEARLY = 0.7;

/**
 * Makes columns as wide as this table needs them. What lies across several has more lines instead, unless it is a number; but no
 * word is broken.
 */
export function growFor({ rows }: Part, widths: number[], scale: number): void {
  for (const cell of rows.flat().sort((a, b) => a.columns - b.columns)) {
    const last = cell.column + cell.columns - 1;
    while (widths.length <= last) widths.push(MIN_WIDTH);
    const isWhole = cell.columns === 1 || cell.value;
    const words = { ...cell, lines: cell.lines.flat().map((word) => [word]), pictures: [] };
    const missing = widthNeeded(isWhole ? cell : words, scale) - sum(widths.slice(cell.column, last + 1));
    if (missing > 0) widths[last] = Math.min(MAX_WIDTH, (widths[last] ?? 0) + missing);
  }
}

/**
 * A table in the columns of a larger one, which hardly become wider for it: where it stood on the page if it can, or else from the
 * first one on.
 */
export function inColumnsOf({ columns }: Part, part: Part, widths: number[], scale: number): Part {
  const texts = part.columns.map((_, at) =>
    part.rows.flatMap((row) => row.filter((cell) => cell.text && cell.column === at && cell.columns === 1)),
  );
  const needed = texts.map((cells) => Math.max(MIN_WIDTH, ...cells.map((cell) => widthNeeded(cell, scale))));
  const places = texts.map((cells, column) => {
    const { x0, x1 } = around(cells);
    // A frame may begin further left than its texts.
    const own = { x0: column === 0 ? Math.min(x0, part.columns[0] ?? x0) : x0, x1 };
    const overlaps = columns.map((left, at) => overlapAcross({ x0: left, x1: columns[at + 1] ?? Infinity }, own));
    const first = overlaps.findIndex((overlap) => overlap > EDGE);
    return column === 0 ? Math.max(0, first) : overlaps.indexOf(Math.max(...overlaps));
  });
  const [first = 0, second = Infinity] = places;
  const isApart = places.every((place, at) => at === 0 || place > (places[at - 1] ?? 0));
  // A name beside its value may be longer than a column of the other table.
  const isOnPage = isApart && (places.length > 2 || sum(widths.slice(first, second)) > NEARLY * (needed[0] ?? 0));
  const isDrawn = part.rows.some((row) => !row.every(isPlain));
  const sides: { start: number; end: number }[] = [];
  needed.forEach((width, at) => {
    const start = isOnPage ? (places[at] ?? 0) : (sides.at(-1)?.end ?? 0);
    const next = isOnPage ? (places[at + 1] ?? Infinity) : Infinity;
    // One column that is nearly wide enough, or several.
    let [end, room] = [start, 0];
    while (end < next && room < width * (end === start + 1 ? NEARLY : 1)) {
      if (end === widths.length) widths.push(width - room);
      room += widths[end] ?? 0;
      end += 1;
    }
    if (isDrawn && next < Infinity) end = next;
    const missing = width - sum(widths.slice(start, end));
    if (missing > 0 && end > start + 1) widths[end - 1] = (widths[end - 1] ?? 0) + missing;
    sides.push({ start, end });
  });
  const inPlace = (cell: SheetCell): SheetCell => {
    const [column, end] = [sides[cell.column]?.start ?? 0, sides[cell.column + cell.columns - 1]?.end ?? 0];
    return { ...cell, column, columns: end - column };
  };
  return { ...part, rows: part.rows.map((row) => row.map(inPlace)) };
}
