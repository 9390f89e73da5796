import type { Area } from './area';
import type { Grid, Side } from './grids';
import { linesOf } from './lines';
import type { Word } from './lines';
import type { Rule } from './shapes';

/** The places between the lines of a grid, of which one cell may take several. */
interface GridCells {
  /** The words of each place, by row and column; those of a cell over several are in its first. */
  cells: Word[][][];
  /** How many cells there are for each place. */
  share: number;
  /** Whether a cell takes this place alone. */
  isOwn(row: number, column: number): boolean;
  /** Of the cell that begins here. */
  widthOf(row: number, column: number): number;
}

export function cellsIn(grid: Grid, words: readonly Word[]): GridCells {
  const { xs, ys } = grid;
  const owners = ownersOf(grid);
  const keyAt = (row: number, column: number): string | undefined => owners[row]?.[column]?.join();
  const shared = ys.slice(1).map(() => xs.slice(1).map((): Word[] => []));
  for (const word of words) {
    const row = slotOf(ys, (word.y0 + word.y1) / 2);
    const column = slotOf(xs, (word.x0 + word.x1) / 2);
    const [ownRow, ownColumn] = owners[row]?.[column] ?? [row, column];
    shared[ownRow]?.[ownColumn]?.push(word);
  }
  const count = new Set(owners.flat().map((owner) => owner.join())).size;
  return {
    cells: shared.map((row, index) => spread(row, xs, index === 0)),
    share: count / owners.flat().length,
    isOwn: (row, column) =>
      [
        [row - 1, column],
        [row, column - 1],
        [row, column + 1],
        [row + 1, column],
      ].every(([otherRow = 0, otherColumn = 0]) => keyAt(otherRow, otherColumn) !== keyAt(row, column)),
    widthOf: (row, column) => {
      const last = owners[row]?.findLastIndex((owner) => owner.join() === `${row},${column}`) ?? column;
      return (xs[Math.max(last, column) + 1]?.from ?? 0) - (xs[column]?.to ?? 0);
    },
  };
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
