import { median } from '../usual-values';
import { around, heightOf } from './area';
import { cellsOf, middleOf } from './grids';
import type { Grid, Place, Side } from './grids';
import { isFigure, joinWords, linesOf } from './lines';
import type { Line } from './lines';
import type { Things } from './parts';
import { isRunning } from './steps';
import { rowsOf } from './table-rows';
import { filled } from './tables';
import type { Cells, Filled } from './tables';
import { PARTS, TABLES } from './tolerances';

/** The cells that drawn lines part, with all that lies in them. */
export function drawnCells(grid: Grid, things: Things): Cells {
  const found = cellsOf(grid);
  const { xs, ys } = grid;
  const places = filled(found, { xs, ys }, things).flatMap((place) => parted(place, grid));
  // Often a line is drawn below several rows only.
  const cells = filled(places, { xs, ys }, things);
  const added = ys.flatMap((_, at) => edgesIn(cells.filter(({ row }) => row === at)));
  const edges = [...ys, ...added].sort((a, b) => middleOf(a) - middleOf(b));
  const all = cells.flatMap((cell): Place[] => {
    const [first, last] = [cell.row, cell.row + cell.rows].map((at) => edges.indexOf(ys[at] as Side));
    const [row = 0, end = 0] = [first, last];
    const isCut = edges.slice(row, end).some((edge) => added.includes(edge));
    // What is parted at all is parted wherever nothing stands across.
    const starts = edges.slice(row, end).flatMap((edge, by) => {
      const isFree = cell.words.every(({ y0, y1 }) => y1 < middleOf(edge) + 1 || y0 > middleOf(edge) - 1);
      return by === 0 || (isCut && isFree) ? [row + by] : [];
    });
    return starts.map((at, by) => ({ ...cell, row: at, rows: (starts[by + 1] ?? end) - at }));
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
  const spansFrom = (least: number): (readonly [number, number])[] => spansOf(place.row, place.rows, ys, down, least);
  // A list has a line in each row; the lines of one text stand closer.
  const list = lines.length >= TABLES.leastPlaces && !isRunning(lines) ? spansFrom(-1) : [];
  const rows = list.length === place.rows ? list : spansFrom(median(lines.map(heightOf)) * PARTS.closeLines);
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

/** Where rows end between two drawn lines, since no cell has two amounts, the same line twice, or two grounds. */
function edgesIn(cells: readonly Filled[]): Side[] {
  const texts = cells.map(({ words }) => words).filter((words) => words.length > 0);
  const hasSeveral = texts.map(linesOf).some((lines) => {
    const [grounds, different] = [new Set(lines.map(groundOf)), new Set(lines.map(({ words }) => joinWords(words)))];
    return lines.filter(isAmount).length > 1 || grounds.size > 1 || different.size < lines.length;
  });
  if (texts.length < 2 || !hasSeveral || cells.some(({ blocks }) => blocks.length > 0)) return [];
  const rows = rowsOf(texts).map((row) => around(row.flat()));
  return rows.slice(1).map(({ y0 }, index) => ({ from: rows[index]?.y1 ?? y0, to: y0 }));
}

const groundOf = ({ words: [word] }: Line): string | undefined => word?.ground;

/** Neither a date nor the number of a list's entry. */
const isAmount = ({ words }: Line): boolean =>
  words.every(isFigure) && !words.some(({ text }) => /\d[./-]\d+[./-]\d|\.$/.test(text));
