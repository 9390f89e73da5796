import { around, overlapAcross, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { SheetCell } from './sheet-cells';

type Sides = Pick<Area, 'x0' | 'x1'>;

/** Rows and columns of a sheet, with the place on the page that they show. */
export interface Part extends Area {
  columns: readonly Sides[];
  /** Where each row begins on the page; one that has to follow the row above says so. */
  rows: readonly { y0: number; isNext: boolean }[];
  cells: readonly SheetCell[];
}

/** In points: how far things may be off that stand in one row or column, and the white that becomes an empty row. */
const [SLACK, WHITE] = [6, 5];
/** What it costs to part a column of another table in two, and to stand as far beside the own place as that, in points. */
const [PARTED, FAR] = [3, 100];
/** How much of a column others have to cover, or they don't reach over it. */
const COVERED = 0.5;

const isTable = ({ cells, columns }: Part): boolean => columns.length > 1 || cells.some(({ isFree }) => !isFree);

/** Each has columns of its own, and begins in the row where it does on the page; the rows of a table stay together. */
export function beside(parts: readonly Part[]): Part {
  const [main] = parts.toSorted((a, b) => b.rows.length - a.rows.length);
  const rows = [...(main?.rows ?? [])];
  const columns: Sides[] = [];
  const cells = parts.flatMap((part, index) => {
    const last = parts[index - 1];
    // Tables that touch would be one.
    if (last && isTable(last) && isTable(part) && part.x0 - last.x1 > WHITE) columns.push({ x0: last.x1, x1: part.x0 });
    const before = columns.push(...part.columns) - part.columns.length;
    let next = 0;
    const places = part.rows.map((row) => {
      const there = rows.findIndex(({ y0 }) => y0 > row.y0 - SLACK);
      const place = part === main || row.isNext ? next : Math.max(next, there < 0 ? rows.length : there);
      rows[place] ??= row;
      next = place + 1;
      return place;
    });
    return part.cells.map((cell) => {
      const row = places[cell.row] ?? 0;
      const bottom = places[cell.row + cell.rows - 1] ?? row;
      const end = places[cell.row + cell.rows] ?? rows.length;
      const below = rows.findIndex(({ y0 }, at) => at > bottom && y0 > cell.y1 - SLACK);
      const rest = cell.isFree ? Math.min(end, below < 0 ? end : below) : bottom + 1;
      return { ...cell, row, rows: Math.max(bottom + 1, rest) - row, column: cell.column + before };
    });
  });
  return { ...around(parts), columns, rows, cells };
}

/** The largest table says what the columns are; the others stand in them as far as they can, and texts wherever they begin. */
export function below(parts: readonly Part[]): Part {
  const sizeOf = ({ cells }: Part): number => cells.filter(({ text }) => text).length;
  const places = new Map<Part, readonly Sides[]>();
  let columns: readonly Sides[] = [];
  const tables = parts.filter(isTable).toSorted((a, b) => sizeOf(b) - sizeOf(a));
  const [main] = tables;
  for (const part of tables) {
    const fit = fitted(columns, part.columns);
    columns = fit.columns;
    places.set(part, fit.own);
  }
  const { x0, x1 } = around(parts);
  columns = columns.length === 0 && parts.length > 0 ? [{ x0, x1 }] : withWhite(columns, main?.columns.at(-1), x1);
  const rows: Part['rows'][number][] = [];
  const cells = parts.flatMap((part, index) => {
    const above = parts[index - 1];
    if (above && part.y0 - above.y1 > WHITE) rows.push({ y0: above.y1, isNext: false });
    const first = rows.length;
    rows.push(...part.rows);
    const own = places.get(part);
    return part.cells.map((cell) => {
      const side = own?.[cell.column];
      const begins = columns.findLastIndex(({ x0 }) => x0 <= cell.x0 + SLACK);
      const column = side ? columns.indexOf(side) : Math.max(0, begins);
      const next = own?.[cell.column + cell.columns];
      const [{ x0: from } = cell, { x1: to } = cell] = own
        ? [cell.column, cell.column + cell.columns - 1].map((at) => part.columns[at])
        : [];
      const last = columns.findLastIndex(
        (other, at) =>
          (!next || at < columns.indexOf(next)) &&
          overlapAcross(other, { x0: from, x1: to }) > COVERED * widthOf(other),
      );
      const indent = cell.isFree ? Math.max(0, cell.x0 - (columns[column]?.x0 ?? 0)) : cell.indent;
      // There are no holes in a drawn table.
      const end = next && (cell.ground ?? cell.strokes?.top ?? cell.strokes?.bottom) ? columns.indexOf(next) : last + 1;
      return { ...cell, row: cell.row + first, column, columns: Math.max(1, end - column), indent };
    });
  });
  return { ...around(parts), columns, rows, cells };
}

/** What reaches further than the largest table, or stands far from it, doesn't make that wider. */
const withWhite = (columns: readonly Sides[], last: Sides | undefined, end: number): Sides[] =>
  columns.flatMap((column, at) => {
    const x1 = columns[at + 1]?.x0 ?? end;
    return last && at >= columns.indexOf(last) && x1 - column.x1 > WHITE ? [column, { x0: column.x1, x1 }] : [column];
  });

interface Fit {
  score: number;
  columns: readonly Sides[];
  /** Those of them in which the new ones stand. */
  own: readonly Sides[];
}

/** Finds for each new column the one that stands where it does, or else makes room for it. */
function fitted(columns: readonly Sides[], added: readonly Sides[]): Fit {
  const shareOf = (a: Sides, b: Sides): number => overlapAcross(a, b) / Math.max(1, Math.min(widthOf(a), widthOf(b)));
  let rest: Fit[] = columns.map((_, at) => ({ score: 0, columns: columns.slice(at), own: [] }));
  rest.push({ score: 0, columns: [], own: [] });
  for (const side of added.toReversed()) {
    const apart = 0.1 + PARTED * Math.max(0, ...columns.map((column) => shareOf(column, side)));
    const now: Fit[] = [];
    for (let at = columns.length; at >= 0; at -= 1) {
      const [here, next, column] = [rest[at], rest[at + 1], columns[at]] as [Fit, Fit?, Sides?];
      const outside =
        Math.max(0, (columns[at - 1]?.x0 ?? -Infinity) - side.x0, side.x1 - (column?.x1 ?? Infinity)) / FAR;
      const ways: Fit[] = [
        { score: here.score - apart - outside, columns: [side, ...here.columns], own: [side, ...here.own] },
      ];
      const later = now[at + 1];
      if (later && column) ways.push({ ...later, columns: [column, ...later.columns] });
      if (next && column) {
        const off = Math.min(Math.abs(column.x0 - side.x0), Math.abs(column.x1 - side.x1));
        const overlap = overlapAcross(column, side);
        const like = overlap / Math.max(1, widthOf(column), widthOf(side));
        const score = (overlap > 0 ? (shareOf(column, side) + like) / 2 : overlap / FAR) - off / 1000;
        ways.push({ score: next.score + score, columns: [column, ...next.columns], own: [column, ...next.own] });
      }
      now[at] = ways.reduce((best, way) => (way.score > best.score ? way : best));
    }
    rest = now;
  }
  return rest[0] as Fit;
}
