import { median } from '../usual-values';
import { around, heightOf } from './area';
import { cellsOf } from './grids';
import type { Grid, Place, Side } from './grids';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { Things } from './parts';
import { isFigure } from './lines';
import { besideEachOther, rowsOf } from './table-rows';
import { filled } from './tables';
import type { Cells, Filled } from './tables';
import { CELLS, PARTS, TABLES } from './tolerances';

/** The cells that drawn lines part, with all that lies in them. */
export function drawnCells(grid: Grid, things: Things): Cells {
  const found = cellsOf(grid);
  const { xs, ys } = grid;
  const places = filled(found, { xs, ys }, things).flatMap((place) => parted(place, grid));
  // Often a line is drawn below several rows only.
  const cells = filled(places, { xs, ys }, things);
  const edges = ys.flatMap((edge, row) => {
    const own = cells.filter((cell) => cell.row === row && cell.rows === 1);
    const rows = rowsIn(own).map((words) => around(words.flat()));
    return [edge, ...rows.slice(1).map(({ y0 }, index) => ({ from: rows[index]?.y1 ?? y0, to: y0 }))];
  });
  const all = places.flatMap((place): Place[] => {
    const [row, end] = [edges.indexOf(ys[place.row] as Side), edges.indexOf(ys[place.row + place.rows] as Side)];
    if (place.rows > 1) return [{ ...place, row, rows: end - row }];
    return edges.slice(row, end).map((_, index) => ({ ...place, row: row + index }));
  });
  return { xs, ys: edges, places: filled(all, { xs, ys: edges }, things) };
}

/** Lines may be drawn along some cells only: others are parted as well where their texts leave them white. */
function parted({ words, blocks, ...place }: Filled, { xs, ys }: Pick<Cells, 'xs' | 'ys'>): Place[] {
  if (blocks.length > 0 || place.columns * place.rows === 1) return [place];
  const lines = linesOf(words);
  const across = lines.flatMap((line) => line.parts.map(({ x0, x1 }) => ({ from: x0, to: x1 })));
  const down = lines.map(({ y0, y1 }) => ({ from: y0, to: y1 }));
  const columns = spansOf(place.column, place.columns, xs, across, 0);
  // The lines of one text stand closer.
  const rows = spansOf(place.row, place.rows, ys, down, median(lines.map(heightOf)) * PARTS.closeLines);
  return rows.flatMap(([row, height]) =>
    columns.map(([column, width]) => ({ row, rows: height, column, columns: width })),
  );
}

/** The first place of each piece, and how many it takes. */
function spansOf(first: number, count: number, sides: readonly Side[], texts: readonly Side[], least: number) {
  const starts = sides.flatMap(({ from, to }, at) => {
    const [before, after] = [texts.filter((text) => text.to <= from + 1), texts.filter((text) => text.from >= to - 1)];
    const white = Math.min(...after.map((text) => text.from)) - Math.max(...before.map((text) => text.to));
    const isOpen = before.length + after.length === texts.length && white < Infinity && white > least;
    return at === first || (at > first && at < first + count && isOpen) ? [at] : [];
  });
  return starts.map((at, index) => [at, (starts[index + 1] ?? first + count) - at] as const);
}

/** The rows between two drawn lines: a list of amounts is no single cell, whatever stands beside it. */
function rowsIn(cells: readonly Filled[]): Word[][][] {
  const texts = cells.map(({ words }) => linesOf(words)).filter((lines) => lines.length > 0);
  const isList = texts.some((lines) => lines.filter((line) => line.words.every(isFigure)).length >= TABLES.leastLines);
  // A head may be parted from its rows by its ground alone.
  const hasHead = cells.some(({ words }) => new Set(words.map(({ ground }) => ground)).size > 1);
  if (texts.length < 2 || !(isList || hasHead) || cells.some(({ blocks }) => blocks.length > 0)) return [];
  const found = besideEachOther(linesOf(cells.flatMap(({ words }) => words))).map((row) => {
    const own = row.flatMap((line) => line.words);
    return cells.map((cell) => own.filter((word) => cell.words.includes(word)));
  });
  const rows: Word[][][] = [];
  for (const row of rowsOf(found)) {
    const last = rows.at(-1);
    const count = row.filter((cell) => cell.length > 0).length;
    // No cell has two amounts.
    const isNext = row.some((cell, column) =>
      [last?.[column], cell].every((own) => own?.length && own.every(isFigure)),
    );
    const isFull = count > 1 && (isNext || count >= texts.length * CELLS.leastFilled);
    if (last && !isFull) row.forEach((cell, column) => last[column]?.push(...cell));
    else rows.push(row);
  }
  return rows;
}
