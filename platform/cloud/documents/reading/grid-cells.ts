import type { Area } from './area';
import type { Grid, Side } from './grids';
import type { Rule } from './shapes';
import { CELLS } from './tolerances';

/** A cell by its first place between the lines of a grid, and how many places it takes. */
export interface Place {
  row: number;
  column: number;
  rows: number;
  columns: number;
}

/** The cells that the lines of a grid part: each as wide, and then as high, as nothing runs through it. */
export function cellsOf({ across, down, xs, ys }: Grid): Place[] {
  const [rowCount, columnCount] = [ys.length - 1, xs.length - 1];
  const taken = new Set<number>();
  const isFree = (row: number, column: number): boolean =>
    row < rowCount && column < columnCount && !taken.has(row * columnCount + column);
  const hasWallBefore = (row: number, column: number): boolean => hasWall(down, xs[column], ys, row);
  const hasWallAbove = (row: number, column: number): boolean => hasWall(across, ys[row], xs, column);
  const cells: Place[] = [];
  for (let row = 0; row < rowCount; row += 1) {
    for (let column = 0; column < columnCount; column += 1) {
      if (!isFree(row, column)) continue;
      let [rows, columns] = [1, 1];
      while (isFree(row, column + columns) && !hasWallBefore(row, column + columns)) columns += 1;
      const own = Array.from({ length: columns }, (_, index) => column + index);
      const goesOn = (next: number): boolean =>
        own.every((at) => isFree(next, at) && !hasWallAbove(next, at) && (at === column || !hasWallBefore(next, at)));
      while (goesOn(row + rows)) rows += 1;
      for (let at = 0; at < rows; at += 1) for (const each of own) taken.add((row + at) * columnCount + each);
      cells.push({ row, column, rows, columns });
    }
  }
  return cells;
}

/** Whether a line runs here from one crossing line to the next. */
function hasWall(rules: readonly Rule[], side: Side | undefined, crossing: readonly Side[], slot: number): boolean {
  const [start, end] = [crossing[slot]?.to ?? 0, crossing[slot + 1]?.from ?? 0];
  return rules.some(
    ({ at, from, to }) =>
      !!side &&
      at > side.from - 1 &&
      at < side.to + 1 &&
      Math.min(to, end) - Math.max(from, start) > (end - start) * CELLS.leastStroke,
  );
}

export const cellAreas = (grid: Grid): Area[] =>
  cellsOf(grid).map(({ row, column, rows, columns }) => ({
    x0: grid.xs[column]?.from ?? 0,
    x1: grid.xs[column + columns]?.to ?? 0,
    y0: grid.ys[row]?.from ?? 0,
    y1: grid.ys[row + rows]?.to ?? 0,
  }));
