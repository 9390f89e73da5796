import { holds, near } from './area';
import type { Area } from './area';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { PageContent } from './page-content';
import type { Rule } from './shapes';

/** The words of a cell, by row and column. */
export type Rows = Word[][][];

export interface Table extends Area {
  /** True when its lines are drawn. */
  isRuled: boolean;
  rows: Rows;
  /** The left side of each column. */
  columns: number[];
}

interface Grid {
  across: Rule[];
  down: Rule[];
}

/** More lines than that make a drawing. */
const MAX_RULES = 3000;
/** Head, body and foot; a table with more drawn rows draws them all. */
const MAX_FRAMES = 3;
const MIN_CELLS = 0.4;

/** Tables whose lines are drawn. */
export function ruledTables({ across, down, words }: PageContent): Table[] {
  if (across.length + down.length > MAX_RULES) return [];
  const tables = gridsOf(across, down).flatMap((grid) => readGrid(grid, words) ?? []);
  // A table in a cell of another is part of it.
  return tables.filter((table) => !tables.some((other) => other !== table && covers(other, table)));
}

const covers = (outer: Area, inner: Area): boolean =>
  outer.x0 <= inner.x0 + 1 && outer.y0 <= inner.y0 + 1 && outer.x1 >= inner.x1 - 1 && outer.y1 >= inner.y1 - 1;

/** Lines that meet belong together. */
function gridsOf(across: readonly Rule[], down: readonly Rule[]): Grid[] {
  const groups = [...across, ...down].map((_, index) => index);
  const rootOf = (index: number): number => {
    let root = index;
    while (groups[root] !== root) root = groups[root] ?? root;
    groups[index] = root;
    return root;
  };
  const touches = (rule: Rule, at: number): boolean => at >= rule.from - 3 && at <= rule.to + 3;
  across.forEach((flat, i) => {
    down.forEach((upright, j) => {
      if (touches(upright, flat.at) && touches(flat, upright.at)) groups[rootOf(i)] = rootOf(across.length + j);
    });
  });
  const grids = new Map<number, Grid>();
  const gridOf = (index: number): Grid => {
    const grid = grids.get(rootOf(index)) ?? { across: [], down: [] };
    grids.set(rootOf(index), grid);
    return grid;
  };
  across.forEach((rule, index) => gridOf(index).across.push(rule));
  down.forEach((rule, index) => gridOf(across.length + index).down.push(rule));
  return [...grids.values()];
}

function readGrid({ across, down }: Grid, words: readonly Word[]): Table | undefined {
  const ys = stopsOf([...across.map((rule) => rule.at), ...down.flatMap((rule) => [rule.from, rule.to])]);
  const xs = stopsOf([...down.map((rule) => rule.at), ...across.flatMap((rule) => [rule.from, rule.to])]);
  const [x0, x1, y0, y1] = [xs[0], xs.at(-1), ys[0], ys.at(-1)];
  if (x0 === undefined || x1 === undefined || y0 === undefined || y1 === undefined) return undefined;
  if ((xs.length - 1) * (ys.length - 1) < 2) return undefined;
  const area = { x0, y0, x1, y1 };
  const content = words.filter((word) => holds(area, word));

  const owners = ownersOf({ across, down }, xs, ys);
  // The boxes and arrows of a diagram leave most places of their grid open.
  const cellCount = new Set(owners.flat().map((owner) => owner.join())).size;
  if (cellCount < (xs.length - 1) * (ys.length - 1) * MIN_CELLS) return undefined;
  const cells: Rows = Array.from({ length: ys.length - 1 }, () => Array.from({ length: xs.length - 1 }, () => []));
  for (const word of content) {
    const row = stopBefore(ys, (word.y0 + word.y1) / 2);
    const column = stopBefore(xs, (word.x0 + word.x1) / 2);
    const [ownRow, ownColumn] = owners[row]?.[column] ?? [row, column];
    cells[ownRow]?.[ownColumn]?.push(word);
  }
  const { rows, columns } = withoutEmpty({
    rows: cells.length > MAX_FRAMES ? cells : cells.flatMap(splitRow),
    columns: xs.slice(0, -1),
  });
  // The grid behind a chart has text in few of its cells.
  const filled = rows.filter((row) => row.filter((cell) => cell.length > 0).length > 1).length;
  if (rows.length < 2 || (rows[0]?.length ?? 0) < 2 || filled < Math.max(2, rows.length * 0.3)) return undefined;
  return { ...area, isRuled: true, rows, columns };
}

const stopsOf = (values: readonly number[]): number[] =>
  values.toSorted((a, b) => a - b).filter((value, index, all) => index === 0 || value - (all[index - 1] ?? 0) > 4);

const stopBefore = (stops: readonly number[], at: number): number =>
  Math.min(
    stops.length - 2,
    Math.max(
      0,
      stops.findLastIndex((stop) => stop <= at),
    ),
  );

/** For each cell the one that it belongs to: cells without a line between them are one. */
function ownersOf({ across, down }: Grid, xs: readonly number[], ys: readonly number[]): [number, number][][] {
  const isWall = (rules: readonly Rule[], at: number, middle: number): boolean =>
    rules.some((rule) => near(rule.at, at, 3) && rule.from <= middle && rule.to >= middle);
  const owners: [number, number][][] = [];
  ys.slice(1).forEach((bottom, row) => {
    const top = ys[row] ?? 0;
    const own: [number, number][] = [];
    owners.push(own);
    xs.slice(1).forEach((right, column) => {
      const left = xs[column] ?? 0;
      const beside = own[column - 1];
      const above = owners[row - 1]?.[column];
      if (beside && !isWall(down, left, (top + bottom) / 2)) own.push(beside);
      else if (above && !isWall(across, top, (left + right) / 2)) own.push(above);
      else own.push([row, column]);
    });
  });
  return owners;
}

/**
 * Often only the frame and the columns are drawn, and one drawn row holds many: when most of its columns have a text on
 * each of the same lines.
 */
function splitRow(row: Word[][]): Rows {
  const lines = linesOf(row.flat());
  const filled = row.filter((cell) => cell.length > 0);
  if (lines.length < 3 || filled.length < 2) return [row];
  const full = filled.filter((cell) => linesOf(cell).length > lines.length * 0.7).length;
  if (full < Math.max(2, filled.length * 0.6)) return [row];
  return lines.map((line) => row.map((cell) => cell.filter((word) => line.words.includes(word))));
}

export function withoutEmpty({ rows, columns }: Pick<Table, 'rows' | 'columns'>): Pick<Table, 'rows' | 'columns'> {
  const filled = rows.filter((row) => row.some((cell) => cell.length > 0));
  const isUsed = columns.map((_, column) => filled.some((row) => (row[column]?.length ?? 0) > 0));
  return {
    rows: filled.map((row) => row.filter((_, column) => isUsed[column])),
    columns: columns.filter((_, column) => isUsed[column]),
  };
}
