import { around } from '../reading/area';
import type { Area } from '../reading/area';
import type { Word } from '../reading/lines';
import type { Table } from '../reading/tables';

interface LinedRow {
  cells: Word[][];
  /** In points. */
  height: number | undefined;
  /** The lines along its foot. */
  feet: readonly Area[];
  /** Whether it only holds a line, or the white below one. */
  isAdded: boolean;
}

/** Of the lines between rows, which take room of their own in Word. */
const LINE_WIDTH = 0.5;
/** How far a line may stand above the foot of the letters' room. */
const MAX_RISE = 4;

/** The rows, each parted where a line runs below its text. */
export function linedRows(table: Table, lines: readonly Area[]): LinedRow[] {
  const heights = table.heights ?? rowHeights(table);
  let last = -Infinity;
  return table.rows.flatMap((cells, index): LinedRow[] => {
    const height = heights[index];
    const { y0, y1 } = around(cells.flat());
    // The rows of the next page have lines of their own.
    if (y0 > last) last = y0;
    else last = Infinity;
    const below = lines.filter((line) => height && last === y0 && line.y0 > y1 - MAX_RISE && line.y0 < y0 + height);
    if (!height || below.length === 0) return [{ cells, height, feet: [], isAdded: false }];
    const ends = [...new Set(below.map((line) => Math.round(line.y0))), y0 + height];
    return ends
      .map((end, place): LinedRow => ({
        cells: place === 0 ? cells : cells.map(() => []),
        height: end - (ends[place - 1] ?? y0),
        feet: below.filter((line) => Math.round(line.y0) === end),
        isAdded: place > 0,
      }))
      .filter((row) => (row.height ?? 0) > LINE_WIDTH);
  });
}

/** In points, where the rows' texts tell it: a table over several pages starts anew on each. */
function rowHeights({ rows, y0, y1 }: Table): (number | undefined)[] {
  const tops = rows.map((row) => Math.min(...row.flat().map((word) => word.y0)));
  return rows.map((_, index) => {
    const from = tops.findLastIndex((top, row) => row <= index && Number.isFinite(top));
    const to = tops.findIndex((top, row) => row > index && Number.isFinite(top));
    const height = (to < 0 ? y1 : (tops[to] ?? y1)) - (from < 0 ? y0 : (tops[from] ?? y0));
    const count = (to < 0 ? rows.length : to) - Math.max(0, from);
    return height > 0 ? Math.max(1, height / count - LINE_WIDTH) : undefined;
  });
}
