/*
 * Sweeps texts from left to right, merging their horizontal extents into columns.
 */
import type { Area } from '../../area';

/** In points. */
const LEAST_WHITE = 3;

export type Column = Pick<Area, 'x0' | 'x1'>;

/** Columns lie where something stands. */
export function columnsOf(texts: readonly Column[], least = LEAST_WHITE): Column[] {
  const columns: Column[] = [];
  for (const { x0, x1 } of texts.toSorted((a, b) => a.x0 - b.x0)) {
    const column = columns.at(-1);
    // A text within the column must not shrink it: 0–50, then 10–20, stays 0–50.
    if (column && x0 - column.x1 < least) column.x1 = Math.max(column.x1, x1);
    else columns.push({ x0, x1 });
  }
  return columns;
}
