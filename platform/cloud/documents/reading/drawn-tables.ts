import { around, heightOf, holds, overlapAcross, overlapDown, widthOf } from './area';
import type { Area } from './area';
import type { Things } from './parts';
import type { Block, Cell, Table } from './blocks';
import { withAlignments } from './cell-alignments';
import { rowsIn } from './drawn-rows';
import { cellsOf, strokesOf } from './grid-cells';
import type { Place, Strokes } from './grid-cells';
import { areaOf } from './grids';
import type { Grid, Side } from './grids';
import { linesOf } from './lines';
import type { Shape } from './shapes';
import { withOpenColumns } from './open-columns';
import { CELLS } from './tolerances';

interface FilledPlace extends Place, Things {
  strokes: Strokes;
}

/** Makes blocks of what stands in this area. */
export type Read = (things: Things, area: Area) => Block[];

/** A table whose lines are drawn, with all that lies in its cells; undefined for other grids. */
export function drawnTable(
  drawnGrid: Grid,
  { words, blocks }: Things,
  grounds: readonly Shape[],
  read: Read,
): Table | undefined {
  // The boxes and arrows of a diagram leave most places of their grid open.
  const most = (drawnGrid.xs.length - 1) * (drawnGrid.ys.length - 1);
  if (cellsOf(drawnGrid).length < CELLS.leastShare * most) return undefined;
  const grid = withOpenColumns(drawnGrid, words);
  const { xs, ys } = grid;
  const filled = cellsOf(grid).map((place): FilledPlace => {
    const isHere = (thing: Area): boolean => {
      const [row, column] = [slotOf(ys, (thing.y0 + thing.y1) / 2), slotOf(xs, (thing.x0 + thing.x1) / 2)];
      const [down, across] = [row - place.row, column - place.column];
      return down >= 0 && down < place.rows && across >= 0 && across < place.columns;
    };
    return { ...place, strokes: strokesOf(grid, place), words: words.filter(isHere), blocks: blocks.filter(isHere) };
  });
  const parted = withOwnRows(
    grid,
    filled.flatMap((place) => withOwnColumns(place, xs)),
  );
  // A side at which no cell begins parts nothing.
  const starts = [...new Set(parted.places.map(({ column }) => column))].sort((a, b) => a - b);
  const cellAt = (place: FilledPlace): Cell => {
    const end = place.column + place.columns;
    const y1 = parted.heights[place.row + place.rows - 1]?.y1 ?? 0;
    const area = { x0: middleOf(xs[place.column]), x1: middleOf(xs[end]), y0: parted.heights[place.row]?.y0 ?? 0, y1 };
    return {
      column: starts.indexOf(place.column),
      columns: starts.filter((column) => column >= place.column && column < end).length,
      rows: place.rows,
      blocks: read(place, area),
      strokes: place.strokes,
      ground: groundOf(area, grounds)?.color,
    };
  };
  const rows = parted.heights.map(({ y0, y1 }, row) => {
    const own = parted.places.filter((place) => place.row === row).sort((a, b) => a.column - b.column);
    return { cells: own.map(cellAt), y0, y1 };
  });
  return withAlignments({
    kind: 'table',
    ...areaOf(grid),
    columns: starts.map((column) => middleOf(xs[column])),
    rows,
  });
}

const slotOf = (sides: readonly Side[], at: number): number =>
  Math.min(
    Math.max(
      0,
      sides.findLastIndex((side) => middleOf(side) <= at),
    ),
    sides.length - 2,
  );

const middleOf = (side: Side | undefined): number => (side ? (side.from + side.to) / 2 : 0);

/** Where a line is missing between two columns, what stands apart in them are cells nevertheless. */
function withOwnColumns(place: FilledPlace, xs: readonly Side[]): FilledPlace[] {
  const { column, columns, words, strokes } = place;
  if (columns === 1 || words.length === 0 || place.blocks.length > 0) return [place];
  const reachesOver = ({ x0, x1 }: Area): boolean => slotOf(xs, x0 + 1) !== slotOf(xs, x1 - 1);
  const slotOfPart = (part: Area): number => slotOf(xs, reachesOver(part) ? part.x0 + 1 : (part.x0 + part.x1) / 2);
  const lines = linesOf(words);
  const parts = lines.flatMap((line) => line.parts);
  const slots = [...new Set(parts.map(slotOfPart))].sort((a, b) => a - b);
  const isApart = lines.some((line) => new Set(line.parts.map(slotOfPart)).size > 1) || !parts.some(reachesOver);
  const endOf = (slot: number): number => slots.find((next) => next > slot) ?? Infinity;
  const fits = parts.every((part) => slotOf(xs, part.x1 - 1) < endOf(slotOfPart(part)));
  if (slots.length < 2 || !isApart || !fits) return [place];
  const starts = slots[0] === column ? slots : [column, ...slots];
  return starts.map((start, index) => {
    const end = starts[index + 1] ?? column + columns;
    const own = parts.filter((part) => slotOfPart(part) === start).flatMap((part) => part.words);
    const sides = { left: start === column && strokes.left, right: end === column + columns && strokes.right };
    return { ...place, column: start, columns: end - start, words: own, strokes: drawn({ ...strokes, ...sides }) };
  });
}

const drawn = (strokes: Record<string, Strokes[keyof Strokes] | false>): Strokes =>
  Object.fromEntries(Object.entries(strokes).filter(([, stroke]) => stroke));

/** Often a line is drawn below several rows only. */
function withOwnRows({ xs, ys }: Grid, places: readonly FilledPlace[]) {
  const bands = ys.slice(1).map((bottom, row) => {
    const cells = places.filter((place) => place.row === row && place.rows === 1);
    const words = cells.map((cell) => [...cell.words]);
    const widthAt = (index: number): number => {
      const { column = 0, columns = 0 } = cells[index] ?? {};
      return middleOf(xs[column + columns]) - middleOf(xs[column]);
    };
    const isText = cells.every(({ blocks }) => blocks.length === 0);
    return { cells, rows: isText ? rowsIn(words, widthAt) : [words], y0: middleOf(ys[row]), y1: middleOf(bottom) };
  });
  const starts = bands.reduce((all, { rows }) => [...all, (all.at(-1) ?? 0) + rows.length], [0]);
  const heights = bands.flatMap(({ rows, y0, y1 }) => {
    const texts = rows.map((row) => around(row.flat()));
    const edges = rows.slice(1).map((_, at) => ((texts[at]?.y1 ?? y0) + (texts[at + 1]?.y0 ?? y1)) / 2);
    return rows.map((_, at) => ({ y0: edges[at - 1] ?? y0, y1: edges[at] ?? y1 }));
  });
  const parted = places.flatMap((place): FilledPlace[] => {
    const row = starts[place.row] ?? 0;
    const { cells = [], rows = [] } = bands[place.row] ?? {};
    const index = cells.indexOf(place);
    if (index < 0 || rows.length === 1) return [{ ...place, row, rows: (starts[place.row + place.rows] ?? 0) - row }];
    return rows.map((words, at) => {
      const sides = { top: at === 0 && place.strokes.top, bottom: at === rows.length - 1 && place.strokes.bottom };
      return { ...place, row: row + at, words: words[index] ?? [], strokes: drawn({ ...place.strokes, ...sides }) };
    });
  });
  return { places: parted, heights };
}

/** What was painted last behind most of it. */
export const groundOf = (cell: Area, grounds: readonly Shape[]): Shape | undefined =>
  grounds.findLast(
    (ground) =>
      holds(ground, cell) &&
      overlapAcross(ground, cell) > widthOf(cell) * CELLS.leastGround &&
      overlapDown(ground, cell) > heightOf(cell) * CELLS.leastGround,
  );
