import { median } from '../usual-values';
import { around } from './area';
import type { Area } from './area';
import { cellsOf } from './grid-cells';
import type { Grid } from './grids';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { Things } from './parts';
import type { Shape } from './shapes';
import { stepOf } from './steps';
import { columnsIn, columnsUnder, piecesOf, withParts } from './table-columns';
import type { Column } from './table-columns';
import { rowsOf } from './table-rows';
import { tableOf } from './tables';
import type { Edge, Filled, Read } from './tables';
import { CELLS, PARTS } from './tolerances';
import type { Table } from './blocks';

/** A table whose lines are drawn, with all that lies in its cells; undefined for other grids. */
export function drawnTable(grid: Grid, things: Things, grounds: Shape[], read: Read): Table | undefined {
  const places = cellsOf(grid);
  // The boxes and arrows of a diagram leave most places of their grid open.
  if (places.length < CELLS.leastShare * (grid.xs.length - 1) * (grid.ys.length - 1)) return undefined;
  const ys = grid.ys.map(edgeOf);
  const xs = withOpenColumns(grid, things.words).map(edgeOf);
  const filled = cellsOf({ ...grid, xs }).map((place): Filled => {
    const isHere = (thing: Area): boolean => {
      const down = slotOf(ys, (thing.y0 + thing.y1) / 2) - place.row;
      const across = slotOf(xs, (thing.x0 + thing.x1) / 2) - place.column;
      return down >= 0 && down < place.rows && across >= 0 && across < place.columns;
    };
    return { ...place, words: things.words.filter(isHere), blocks: things.blocks.filter(isHere) };
  });
  const own = filled.flatMap((place) => withOwnColumns(place, xs));
  const parted = withOwnRows(own, xs, ys);
  return tableOf({ xs, ys: parted.ys }, parted.places, { ...grid, grounds }, read).table;
}

const edgeOf = ({ from, to }: Pick<Edge, 'from' | 'to'>): Edge => ({ from, to, at: (from + to) / 2 });

const slotOf = (edges: readonly Edge[], at: number): number =>
  Math.min(
    Math.max(
      0,
      edges.findLastIndex((edge) => edge.at <= at),
    ),
    edges.length - 2,
  );

const columnsBetween = (xs: readonly Pick<Edge, 'from' | 'to'>[]): Column[] =>
  xs.slice(1).map(({ from }, index) => ({ x0: xs[index]?.to ?? from, x1: from }));

/** With an edge wherever each row between two drawn lines has its texts apart at the same places. */
function withOpenColumns({ xs, ys }: Grid, words: readonly Word[]): Pick<Edge, 'from' | 'to'>[] {
  const open = columnsBetween(xs).flatMap(({ x0, x1 }) => {
    const lines = linesOf(words.filter((word) => word.x0 + word.x1 > 2 * x0 && word.x0 + word.x1 < 2 * x1)).map(
      withParts,
    );
    const rows = new Set(lines.map(({ y0, y1 }) => ys.findLastIndex(({ from }) => from <= (y0 + y1) / 2)));
    const columns = columnsIn(lines);
    const isFull = lines.every(
      ({ parts }) => parts.length === columns.length && parts.every((part) => columnsUnder(part, columns, 0) === 1),
    );
    if (lines.length < 2 || rows.size < lines.length || !isFull) return [];
    return columns.slice(1).map((column, at) => ({ from: columns[at]?.x1 ?? column.x0, to: column.x0 }));
  });
  return [...xs, ...open].sort((a, b) => a.from - b.from);
}

/** Where a line is missing between two columns, what stands apart in them are cells nevertheless. */
function withOwnColumns(place: Filled, xs: readonly Edge[]): Filled[] {
  const edges = xs.slice(place.column, place.column + place.columns + 1);
  if (place.columns === 1 || place.words.length === 0 || place.blocks.length > 0) return [place];
  const pieces = linesOf(place.words).flatMap((line) => piecesOf(line, columnsBetween(edges)));
  const starts = edges.slice(0, -1).flatMap(({ at }, index) => {
    const isFree = pieces.every(({ x0, x1 }) => x0 > at - 1 || x1 < at + 1);
    const hasText = pieces.some(({ x0 }) => x0 > at - 1 && x0 < (edges[index + 1]?.at ?? 0));
    return index === 0 || (isFree && hasText && pieces.some(({ x1 }) => x1 < at + 1)) ? [index] : [];
  });
  return starts.map((start, index) => {
    const end = starts[index + 1] ?? place.columns;
    const isHere = ({ x0, x1 }: Word): boolean =>
      (index === 0 || x0 + x1 >= 2 * (edges[start]?.at ?? 0)) &&
      (end === place.columns || x0 + x1 < 2 * (edges[end]?.at ?? 0));
    return { ...place, column: place.column + start, columns: end - start, words: place.words.filter(isHere) };
  });
}

/** Often a line is drawn below several rows only. */
function withOwnRows(places: readonly Filled[], xs: readonly Edge[], drawn: readonly Edge[]) {
  const [ys, starts]: [Edge[], number[]] = [[], []];
  const bands = drawn.map((edge, row) => {
    const cells = places.filter((place) => place.row === row && place.rows === 1);
    const rows = rowsIn(cells, xs);
    starts.push(ys.length);
    ys.push(edge);
    const texts = rows.map((own) => around(own.flat()));
    for (const [index, { y0 }] of texts.entries()) {
      const above = texts[index - 1];
      if (above) ys.push(edgeOf({ from: above.y1, to: y0 }));
    }
    return { cells, rows };
  });
  const parted = places.flatMap((place): Filled[] => {
    const row = starts[place.row] ?? 0;
    const { cells = [], rows = [] } = bands[place.row] ?? {};
    const index = cells.indexOf(place);
    if (index < 0 || rows.length < 2) return [{ ...place, row, rows: (starts[place.row + place.rows] ?? 0) - row }];
    return rows.map((words, at) => ({ ...place, row: row + at, words: words[index] ?? [] }));
  });
  return { places: parted, ys };
}

/** The rows between two drawn lines, if the texts there keep step. */
function rowsIn(cells: readonly Filled[], xs: readonly Edge[]): Word[][][] {
  const texts = cells.map(({ words }) => linesOf(words)).filter((lines) => lines.length > 0);
  const words = cells.flatMap((cell) => cell.words);
  const size = median(words.map((word) => word.size));
  if (texts.length < 2 || cells.some(({ blocks }) => blocks.length > 0)) return [];
  if (texts.every((lines) => lines.length < 2) || stepOf(texts, size) <= PARTS.leastStep) return [];
  const columns = cells.map(({ column, columns: count }) => ({
    x0: xs[column]?.to ?? 0,
    x1: xs[column + count]?.from ?? 0,
  }));
  const lines = linesOf(words);
  const rows: Word[][][] = [];
  for (const row of rowsOf(lines, columns)) {
    const isFull = row.filter((cell) => cell.length > 0).length >= Math.max(2, texts.length * CELLS.leastFilled);
    const last = rows.at(-1);
    if (last && !isFull) row.forEach((cell, column) => last[column]?.push(...cell));
    else rows.push(row);
  }
  // What a field is called stands in it, above its text.
  return rows.length > 2 || rows.length === lines.length ? rows : [];
}
