import { around } from '../area';
import { sum } from '../usual-values';
import { widthNeeded } from './cells';
import type { Part } from './parts';
import type { SheetCell } from './sheet-cells';

/** In points. */
export const MIN_WIDTH = 12;
const MAX_WIDTH = 1300;
/** The share of what a text needs from which on a column becomes a little wider for it. */
const NEARLY = 0.7;
/** In points: how far before a column a text may begin that stands over it. */
const NEAR = 6;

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
 * A table in the columns of a larger one: those that it stands over on the page, if it has room there, or else from the first one
 * on, which hardly become wider for it: each takes one that is nearly wide enough, or several.
 */
export function inColumnsOf(part: Part, main: Part, widths: number[], scale: number): Part {
  const cells = part.rows.flat().filter(({ text, columns }) => text && columns === 1);
  const needed = part.columns.map((_, at) => {
    const own = cells.filter(({ column }) => column === at);
    return Math.max(MIN_WIDTH, ...own.map((cell) => widthNeeded(cell, scale)));
  });
  const over = [...part.columns, around(cells).x1 - NEAR].map((x) =>
    main.columns.findLastIndex((side) => side < x + NEAR),
  );
  over.push((over.pop() ?? 0) + 1);
  const isOver = needed.every((width, at) => sum(widths.slice(over[at], over[at + 1])) > width * NEARLY);
  const sides = isOver && !over.includes(-1) ? over : [0];
  if (sides.length === 1) {
    for (const width of needed) {
      const start = sides.at(-1) ?? 0;
      let end = start;
      for (let room = 0; room < width * (end === start + 1 ? NEARLY : 1); end += 1) {
        if (end === widths.length) widths.push(width - room);
        room += widths[end] ?? 0;
      }
      sides.push(end);
    }
  }
  const inPlace = (cell: SheetCell): SheetCell => {
    const column = sides[cell.column] ?? 0;
    return { ...cell, column, columns: (sides[cell.column + cell.columns] ?? 0) - column };
  };
  return { ...part, rows: part.rows.map((row) => row.map(inPlace)) };
}
