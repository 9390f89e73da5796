import { median } from '../usual-values';
import { holds, near } from './area';
import type { Area } from './area';
import { rowsIn } from './drawn-rows';
import { cellsIn } from './grid-cells';
import { areaOf, gridsOf, sizeOf } from './grids';
import type { Grid } from './grids';
import type { Word } from './lines';
import type { Shapes } from './shapes';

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
  const room = Math.max(PADDING, MIN_ROOM * median(words.map((word) => word.size)));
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
  if ((xs.length - 1) * (ys.length - 1) < 2) return undefined;
  const area = areaOf(grid);
  const { cells, share, isOwn, widthOf } = cellsIn(
    grid,
    words.filter((word) => holds(area, word)),
  );
  // The boxes and arrows of a diagram leave most places of their grid open.
  if (share < MIN_CELLS) return undefined;
  // Empty rows and columns are there to be filled in, unless cells over several of them are all that made them.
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

export function withoutEmpty({ rows, columns }: Pick<Table, 'rows' | 'columns'>): Pick<Table, 'rows' | 'columns'> {
  const filled = rows.filter((row) => row.some((cell) => cell.length > 0));
  const isUsed = columns.map((_, column) => filled.some((row) => (row[column]?.length ?? 0) > 0));
  return {
    rows: filled.map((row) => row.filter((_, column) => isUsed[column])),
    columns: columns.filter((_, column) => isUsed[column]),
  };
}
