import { around, overlapAcross } from '../area';
import type { Area } from '../area';
import type { Part } from './parts';

/** In points: between the rows of a table at most. */
const NEAR = 30;

/** Rows of one table may stand a little apart. */
export const withoutGaps = (parts: readonly Part[]): Part[] =>
  parts.reduce<Part[]>((all, part) => {
    const above = all.at(-1);
    const isNext = above && part.y0 > above.y0 && part.y0 - above.y1 < NEAR;
    const rows = isNext && inColumnsOf(above, part);
    return rows ? all.with(-1, { ...above, y1: part.y1, rows: [...above.rows, ...rows] }) : [...all, part];
  }, []);

/** Where the texts of each column stand, if it has any. */
const areasOf = ({ rows, columns }: Part): Area[] =>
  columns.map((_, at) => around(rows.flat().filter((cell) => cell.text && cell.column === at && cell.columns === 1)));

/** Its rows in the columns of a table, if its texts stand below those there. */
function inColumnsOf(table: Part, part: Part): Part['rows'] | undefined {
  const areas = areasOf(table);
  const places: number[] = [];
  for (const text of areasOf(part)) {
    const next = (places.at(-1) ?? -1) + 1;
    const isEmpty = text.x1 < text.x0;
    // A wide amount reaches into the column beside its own.
    const shared = areas.map((area, at) => (at < next ? 0 : overlapAcross(area, text)));
    const most = Math.max(...shared);
    const place = isEmpty ? next : most > 0 ? shared.indexOf(most) : areas.length;
    if (place >= areas.length) return undefined;
    places.push(place);
  }
  if (places.length === 0 || areas.length < 2) return undefined;
  return part.rows.map((row) => row.map((cell) => ({ ...cell, column: places[cell.column] ?? 0 })));
}
