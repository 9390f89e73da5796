import { groupsOf, heightOf, holds, sizeOf } from '../../area';
import type { Area } from '../../area';
import type { PageContent } from '../pages/page-content';
import { levelArea, uprightArea } from '../pages/shapes';
import type { Rule } from '../pages/shapes';
import { CELLS } from '../tolerances';

/** A line between rows or columns, which may be drawn as two beside each other. */
export interface Side {
  from: number;
  to: number;
}

export interface Grid {
  across: Rule[];
  down: Rule[];
  xs: Side[];
  ys: Side[];
}

/** The grids of a page's tables and frames, the smallest first. */
export function gridsOn({ across, down, upright }: PageContent, charts: readonly Area[]): Grid[] {
  if (across.length + down.length > CELLS.mostRules) return [];
  const isFree = (area: Area): boolean => !charts.some((chart) => holds(chart, area));
  const isTable = (grid: Grid): boolean => {
    const places = (grid.ys.length - 1) * (grid.xs.length - 1);
    // A frame around the whole page holds no table.
    return places > 1 || (places > 0 && heightOf(areaOf(grid)) < CELLS.pageFrame * upright.height);
  };
  return gridsOf(
    across.filter((rule) => isFree(levelArea(rule))),
    down.filter((rule) => isFree(uprightArea(rule))),
    CELLS.padding,
  )
    .filter(isTable)
    .sort((a, b) => sizeOf(areaOf(a)) - sizeOf(areaOf(b)));
}

/** Lines that meet belong together. */
export function gridsOf(across: readonly Rule[], down: readonly Rule[], room: number): Grid[] {
  const reaches = (rule: Rule, at: number): boolean => at >= rule.from - 3 && at <= rule.to + 3;
  const all = [...across.map((rule) => ({ rule, isLevel: true })), ...down.map((rule) => ({ rule, isLevel: false }))];
  const groups = groupsOf(
    all,
    (a, b) => a.isLevel !== b.isLevel && reaches(a.rule, b.rule.at) && reaches(b.rule, a.rule.at),
  );
  return groups.map((group) => {
    const own = { across: group.filter(({ isLevel }) => isLevel), down: group.filter(({ isLevel }) => !isLevel) };
    const level = own.across.map(({ rule }) => rule);
    const upright = own.down.map(({ rule }) => rule);
    return { across: level, down: upright, xs: sidesOf(upright, level, room), ys: sidesOf(level, upright, room) };
  });
}

/** Where the rules stand, and where those that cross them end. */
function sidesOf(rules: readonly Rule[], crossing: readonly Rule[], room: number): Side[] {
  const sides: Side[] = [];
  const places = [...rules.map((rule) => rule.at), ...crossing.flatMap((rule) => [rule.from, rule.to])];
  for (const at of places.sort((a, b) => a - b)) {
    const side = sides.at(-1);
    if (side && at - side.to < room) side.to = at;
    else sides.push({ from: at, to: at });
  }
  return sides;
}

/** Where a side lies. */
export const middleOf = (side: Side | undefined): number => ((side?.from ?? 0) + (side?.to ?? 0)) / 2;

export const areaOf = ({ xs, ys }: Pick<Grid, 'xs' | 'ys'>): Area => ({
  x0: xs[0]?.from ?? 0,
  x1: xs.at(-1)?.to ?? 0,
  y0: ys[0]?.from ?? 0,
  y1: ys.at(-1)?.to ?? 0,
});

/** A cell by its first place between the lines of a grid, and how many places it takes. */
export interface Place {
  row: number;
  column: number;
  rows: number;
  columns: number;
}

/** The cells that the lines of a grid part: each as wide, and then as high, as nothing runs through it. */
export function cellsOf({ across, down, xs, ys }: Grid): Place[] {
  const rowCount = ys.length - 1;
  const columnCount = xs.length - 1;
  const taken = new Set<number>();
  const isFree = (row: number, column: number): boolean =>
    row < rowCount && column < columnCount && !taken.has(row * columnCount + column);
  const hasWallBefore = (row: number, column: number): boolean => hasWall(down, xs[column], ys, row);
  const hasWallAbove = (row: number, column: number): boolean => hasWall(across, ys[row], xs, column);
  const cells: Place[] = [];
  for (let row = 0; row < rowCount; row += 1) {
    for (let column = 0; column < columnCount; column += 1) {
      if (!isFree(row, column)) continue;
      let rows = 1;
      let columns = 1;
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
  const start = crossing[slot]?.to ?? 0;
  const end = crossing[slot + 1]?.from ?? 0;
  return rules.some(
    ({ at, from, to }) =>
      !!side &&
      at > side.from - 1 &&
      at < side.to + 1 &&
      Math.min(to, end) - Math.max(from, start) > (end - start) * CELLS.leastStroke,
  );
}

/** Where they lie on the page. */
export const cellAreas = (grid: Grid): Area[] =>
  cellsOf(grid).map(({ row, column, rows, columns }) => ({
    x0: grid.xs[column]?.from ?? 0,
    x1: grid.xs[column + columns]?.to ?? 0,
    y0: grid.ys[row]?.from ?? 0,
    y1: grid.ys[row + rows]?.to ?? 0,
  }));

export const sideAt = (at: number): Side => ({ from: at, to: at });
