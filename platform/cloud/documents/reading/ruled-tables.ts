import { holds, near } from './area';
import type { Area } from './area';
import { rowsIn } from './drawn-rows';
import { areaOf, gridsOf, sizeOf } from './grids';
import type { Grid, Side } from './grids';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { Rule, Shapes } from './shapes';

/** The words of a cell, by row and column. */
export type Rows = Word[][][];

export interface Table extends Area {
  /** True when its lines are drawn. */
  isRuled: boolean;
  rows: Rows;
  /** The left side of each column. */
  columns: number[];
  /** Of each row, where its lines are drawn. */
  heights?: number[];
  /** How many rows stand above the line that parts heads from the rest, if there is one. */
  heads?: number;
}

/** More lines than that make a drawing. */
const MAX_RULES = 3000;
const MIN_CELLS = 0.4;
/** In sizes of the usual letter: lines closer than that have no row or column between them. */
const MIN_ROOM = 0.6;
/** In points: usual tables leave as much around the text of a cell, which may have a ground of its own. */
const PADDING = 6;

/** Tables whose lines are drawn. A word belongs to one of them at most. */
export function ruledTables({ across, down, words }: Shapes & { words: readonly Word[] }): Table[] {
  if (across.length + down.length > MAX_RULES) return [];
  const sizes = words.map((word) => word.size).sort((a, b) => a - b);
  const room = Math.max(PADDING, MIN_ROOM * (sizes[Math.floor(sizes.length / 2)] ?? 0));
  const tables: Table[] = [];
  let left = words;
  // A table in a cell of another is part of it, so the largest come first.
  for (const grid of gridsOf(across, down, room).sort((a, b) => sizeOf(b) - sizeOf(a))) {
    const table = readGrid(grid, left);
    if (!table) continue;
    tables.push(table);
    const taken = new Set(table.rows.flat(2));
    left = left.filter((word) => !taken.has(word));
  }
  // Stripes of one width below each other are the grounds of every second row.
  const single = tables.filter(({ rows }) => rows.length === 1);
  const isStripe = (table: Table): boolean =>
    single.some((other) => other !== table && near(other.x0, table.x0, 3) && near(other.x1, table.x1, 3));
  return tables.filter((table) => !single.includes(table) || !isStripe(table));
}

function readGrid(grid: Grid, words: readonly Word[]): Table | undefined {
  const { xs, ys } = grid;
  const places = (xs.length - 1) * (ys.length - 1);
  if (places < 2) return undefined;
  const area = areaOf(grid);
  const owners = ownersOf(grid);
  // The boxes and arrows of a diagram leave most places of their grid open.
  const cellCount = new Set(owners.flat().map((owner) => owner.join())).size;
  if (cellCount < places * MIN_CELLS) return undefined;
  const shared: Rows = ys.slice(1).map(() => xs.slice(1).map(() => []));
  for (const word of words) {
    if (!holds(area, word)) continue;
    const row = slotOf(ys, (word.y0 + word.y1) / 2);
    const column = slotOf(xs, (word.x0 + word.x1) / 2);
    const [ownRow, ownColumn] = owners[row]?.[column] ?? [row, column];
    shared[ownRow]?.[ownColumn]?.push(word);
  }
  const cells = shared.map((row, index) => spread(row, xs, index === 0));
  const widthOf = (row: number, column: number): number => {
    const last = owners[row]?.findLastIndex(([ownRow, ownColumn]) => ownRow === row && ownColumn === column) ?? column;
    return (xs[Math.max(last, column) + 1]?.from ?? area.x1) - (xs[column]?.to ?? area.x0);
  };
  // Empty rows and columns are there to be filled in, unless cells over several of them are all that made them.
  const isOwn = (row: number, column: number): boolean =>
    [owners[row - 1]?.[column], owners[row]?.[column - 1], owners[row]?.[column + 1], owners[row + 1]?.[column]].every(
      (other) => other?.join() !== owners[row]?.[column]?.join(),
    );
  const isRow = (row: Word[][], index: number): boolean =>
    row.some((cell, column) => cell.length > 0 || isOwn(index, column));
  const isDrawn = xs
    .slice(1)
    .map((_, column) => cells.some((row, index) => row[column]?.length || isOwn(index, column)));
  const drawn = cells.flatMap((row, index) => {
    if (!isRow(row, index)) return [];
    const rows = rowsIn(row, (column) => widthOf(index, column));
    const height = ((ys[index + 1]?.to ?? 0) - (ys[index]?.to ?? 0)) / rows.length;
    return rows.map((own) => ({ height, row: own.filter((_, column) => isDrawn[column]) }));
  });
  const rows = drawn.map(({ row }) => row);
  const columns = xs.flatMap((side, column) => (isDrawn[column] ? [side.to] : []));
  if (columns.length < 2 || !isFilled(rows)) return undefined;
  return { ...area, isRuled: true, rows, columns, heights: drawn.map(({ height }) => height) };
}

/** The grid behind a chart has text in few of its cells; a table to be filled in has at least its heads or its names. */
function isFilled(rows: Rows): boolean {
  const hasText = (cell: readonly Word[] | undefined): boolean => !!cell && cell.length > 0;
  const filled = rows.filter((row) => row.filter(hasText).length > 1).length;
  if (filled >= Math.max(2, rows.length * 0.3)) return true;
  // Boxes for one letter each are no table.
  const isForm = rows.flat(2).some((word) => word.text.length > 1);
  return isForm && (!!rows[0]?.every(hasText) || rows.every((row) => hasText(row[0])));
}

const slotOf = (sides: readonly Side[], at: number): number =>
  Math.min(
    Math.max(
      0,
      sides.findLastIndex(({ from, to }) => (from + to) / 2 <= at),
    ),
    sides.length - 2,
  );

/** Where a line is missing between two columns, what stands apart in them are cells nevertheless. */
function spread(row: readonly Word[][], xs: readonly Side[], isHead: boolean): Word[][] {
  const result = row.map((): Word[] => []);
  const placeOf = ({ x0, x1 }: Area): number => slotOf(xs, (x0 + x1) / 2);
  row.forEach((cell, column) => {
    const lines = linesOf(cell);
    const parts = lines.flatMap((line) => line.parts);
    const reachesOver = ({ x0, x1 }: Area): boolean => slotOf(xs, x0 + 1) !== slotOf(xs, x1 - 1);
    const isSpread =
      lines.some((line) => new Set(line.parts.map(placeOf)).size > 1) ||
      ((isHead || new Set(parts.map(placeOf)).size > 1) && !parts.some(reachesOver));
    for (const part of parts) {
      const isAcross = part.words.some(reachesOver);
      for (const word of part.words) {
        const place = isAcross ? placeOf(part.words[0] ?? word) : placeOf(word);
        result[isSpread ? place : column]?.push(word);
      }
    }
  });
  return result;
}

type Place = readonly [row: number, column: number];

/** For each place the cell that it belongs to: places without a line between them are one cell. */
function ownersOf({ across, down, xs, ys }: Grid): Place[][] {
  const owners: Place[][] = [];
  ys.slice(0, -1).forEach((top, row) => {
    const own: Place[] = [];
    owners.push(own);
    xs.slice(0, -1).forEach((left, column) => {
      const beside = own[column - 1];
      const above = owners[row - 1]?.[column];
      if (beside && !isWall(down, left, ys, row)) own.push(beside);
      else if (above && !isWall(across, top, xs, column)) own.push(above);
      else own.push([row, column]);
    });
  });
  return owners;
}

/** Whether a line reaches from side to side; those of a text's own ground end before. */
function isWall(rules: readonly Rule[], { from, to }: Side, crossing: readonly Side[], slot: number): boolean {
  const [start, end] = [crossing[slot], crossing[slot + 1]];
  if (!start || !end) return false;
  const reach = (side: Side): number => Math.min(2, (side.to - side.from) / 2);
  const [first, last] = [start.to - reach(start), end.from + reach(end)];
  const middle = (start.to + end.from) / 2;
  return rules.some(
    (rule) =>
      rule.at > from - 1 &&
      rule.at < to + 1 &&
      rule.from <= Math.min(middle, first + 1) &&
      rule.to >= Math.max(middle, last - 1),
  );
}

export function withoutEmpty({ rows, columns }: Pick<Table, 'rows' | 'columns'>): Pick<Table, 'rows' | 'columns'> {
  const filled = rows.filter((row) => row.some((cell) => cell.length > 0));
  const isUsed = columns.map((_, column) => filled.some((row) => (row[column]?.length ?? 0) > 0));
  return {
    rows: filled.map((row) => row.filter((_, column) => isUsed[column])),
    columns: columns.filter((_, column) => isUsed[column]),
  };
}
