import { median } from '../../usual-values';
import { around, heightOf } from '../../area';
import { noVotes, sidesBetween, withVotes } from './column-sides';
import { cellsOf, middleOf, sideAt } from './grids';
import type { Grid, Place, Side } from './grids';
import { linesOf } from '../lines';
import type { Line, Part, Word } from '../lines';
import type { Things } from './parts';
import { isRunning } from '../texts/steps';
import { columnsOf } from './table-columns';
import { isNumber, rowsOf } from './table-rows';
import { filled } from './tables';
import type { Cells, Filled } from './tables';
import { PARTS, SIDES, TABLES } from '../tolerances';

/** The cells of a table with drawn lines, also where only its texts show columns. */
export function drawnCells(grid: Grid, things: Things): Cells {
  const cells = cellsIn(grid, things);
  const sides = openSides(cells);
  return sides.length > 0 ? cellsIn({ ...grid, xs: [...grid.xs, ...sides].sort(byPlace) }, things) : cells;
}

const byPlace = (a: Side, b: Side): number => middleOf(a) - middleOf(b);

/** The cells that drawn lines part, with all that lies in them. */
function cellsIn(grid: Grid, things: Things): Cells {
  const found = cellsOf(grid);
  const { xs, ys } = grid;
  const places = filled(found, { xs, ys }, things).flatMap((place) => parted(place, grid));
  // Often a line is drawn below several rows only.
  const cells = filled(places, { xs, ys }, things);
  const rows = ys.map((_, at) => cells.filter(({ row }) => row === at));
  const areGroups = rows.some(isGroup);
  const added = rows.flatMap((row) => edgesIn(row, areGroups));
  const edges = [...ys, ...added].sort(byPlace);
  const all = cells.flatMap((cell): Place[] => {
    const [first, last] = [cell.row, cell.row + cell.rows].map((at) => edges.indexOf(ys[at] as Side));
    const row = first ?? 0;
    const end = last ?? 0;
    const isCut = edges.slice(row, end).some((edge) => added.includes(edge));
    if (!isCut) return [{ ...cell, row, rows: end - row }];
    return Array.from({ length: end - row }, (_, by) => ({ ...cell, row: row + by, rows: 1 }));
  });
  const divided = { xs, ys: edges };
  return { ...divided, places: filled(all, divided, things) };
}

/** The sides of columns that no line parts, where the texts of cells below each other agree on them. */
const openSides = ({ xs, places }: Cells): Side[] =>
  xs.flatMap((_, at) => {
    const cells = places.filter(({ column, columns, words }) => column === at && columns === 1 && words.length > 0);
    if (cells.length < TABLES.leastLines || cells.some(({ blocks }) => blocks.length > 0)) return [];
    const { x0, x1 } = around(cells.flatMap(({ words }) => words));
    const texts = cells.map(({ words }) => besideEachOther(words));
    const none = noVotes(Math.ceil(x1 - x0) + 2);
    const votes = texts.reduce((sum, own) => withVotes(sum, own, x0), none);
    const { sides, weight } = sidesBetween(none, votes);
    if (weight < SIDES.table) return [];
    return sides.map((side) => sideAt(x0 + (side.from + side.to) / 2));
  });

/** What stands beside each other in a cell, however many lines it has. */
const besideEachOther = (words: readonly Word[]): Part[] =>
  columnsOf(
    linesOf(words).flatMap((line) => line.parts),
    0,
  ).map(({ x0, x1 }) => {
    const own = words.filter((word) => word.x0 >= x0 && word.x0 < x1);
    return { ...around(own), words: own };
  });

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
    const before = texts.filter((text) => text.to <= from + 1);
    const after = texts.filter((text) => text.from >= to - 1);
    const white = Math.min(...after.map((text) => text.from)) - Math.max(...before.map((text) => text.to));
    const isOpen = before.length + after.length === texts.length && white < Infinity && white > least;
    return at === first || (at > first && at < first + count && isOpen) ? [at] : [];
  });
  return starts.map((at, index) => [at, (starts[index + 1] ?? first + count) - at] as const);
}

const textsOf = (cells: readonly Filled[]): Word[][] =>
  cells.map(({ words }) => [...words]).filter((words) => words.length > 0);

/** Whether many rows keep step between two drawn lines, which only part groups of them then. */
const isGroup = (cells: readonly Filled[]): boolean =>
  rowsOf(textsOf(cells)).filter((row) => row.filter(({ length }) => length > 0).length > 1).length >=
  TABLES.leastPlaces;

/** Where rows end between two drawn lines, since these part groups, or no cell has two amounts or grounds. */
function edgesIn(cells: readonly Filled[], areGroups: boolean): Side[] {
  const texts = textsOf(cells);
  const hasSeveral = texts
    .map(linesOf)
    .some((lines) => lines.filter(isAmount).length > 1 || new Set(lines.map(groundOf)).size > 1);
  if (texts.length < 2 || cells.some(({ blocks }) => blocks.length > 0)) return [];
  if (!hasSeveral && !areGroups) return [];
  const rows = rowsOf(texts).map((row) => around(row.flat()));
  return rows.slice(1).map(({ y0 }, index) => ({ from: rows[index]?.y1 ?? y0, to: y0 }));
}

const groundOf = ({ words: [word] }: Line): string | undefined => word?.ground;

/** Neither a date nor the number of a list's entry. */
const isAmount = ({ words }: Line): boolean =>
  isNumber(words) && !words.some(({ text }) => /\d[./-]\d+[./-]\d|\.$/.test(text));
