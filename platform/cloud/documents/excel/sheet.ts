import type { CellObject, Image } from 'write-excel-file/universal';
import { heightOf, near, widthOf } from '../reading/area';
import { sum } from '../usual-values';
import { FONT_SIZE, cellOf, heightNeeded, widthNeeded } from './cells';
import type { Part } from './parts';
import type { SheetCell } from './sheet-cells';

/** In points, and how wide a digit of usual size is. */
const [MIN_WIDTH, MAX_WIDTH, MAX_HEIGHT, DIGIT] = [12, 1300, 409, 5.25];
/** In points: of a row at least, and the white between two texts that becomes an empty row. */
const [HEIGHT, WHITE] = [15, 5];
/** In points: how far columns may be off that stand below each other. */
const SAME = 10;
/** In points: of a text that can have more lines. */
const LONG = 250;

interface Sheet {
  data: (CellObject | undefined)[][];
  columns: { width: number }[];
  widths: readonly number[];
  images: Image[];
  heights: number[];
}

/** How much larger a sheet is than its page, most of whose letters have this size. */
export const scaleOf = (usualSize: number): number => Math.max(1, FONT_SIZE / usualSize);

/** All parts below each other: the tables begin in the first column, and the texts lie across all. */
export function sheetOf(found: readonly Part[], scale: number): Sheet {
  const parts = found.map((part) => inSameColumns(found, part));
  const widths = widthsOf(parts, scale);
  const rows = parts.flatMap((part, index) => {
    const above = parts[index - 1];
    // Excel knows by empty rows where a table ends.
    const isApart = above && (part.columns.length + above.columns.length > 0 || part.y0 - above.y1 > WHITE);
    const own =
      part.columns.length > 0 ? part.rows : part.rows.flat().flatMap((cell) => acrossAll(cell, widths, scale));
    return isApart ? [[], ...own] : own;
  });
  return {
    data: rows.map((row) =>
      widths.map((_, at) => row.filter(({ column }) => column === at).map((cell) => cellOf(cell, scale))[0]),
    ),
    columns: widths.map((width) => ({ width: width / DIGIT })),
    images: rows.flatMap((row, at) => row.flatMap((cell) => imagesOf(cell, at, scale))),
    ...{ widths, heights: heightsOf(rows, widths, scale) },
  };
}

/** A head that stands above its table has the same columns as that; other tables have the first ones. */
function inSameColumns(parts: readonly Part[], part: Part): Part {
  const places = parts.map(({ columns }) =>
    columns.findIndex((_, first) => part.columns.every((x, at) => near(x, columns[first + at] ?? Infinity, SAME))),
  );
  const first = Math.max(0, ...places);
  return { ...part, rows: part.rows.map((row) => row.map((cell) => ({ ...cell, column: cell.column + first }))) };
}

/** A text of several lines takes all columns, and as many rows as it needs. */
function acrossAll(cell: SheetCell, widths: readonly number[], scale: number): SheetCell[][] {
  const height = heightNeeded(cell, sum(widths), scale);
  const isLine = !cell.ground && !cell.strokes?.top && height === heightNeeded(cell, Infinity, scale);
  const rows = Math.ceil(height / MAX_HEIGHT);
  const whole = { ...cell, isLine, rows, columns: isLine ? 1 : widths.length };
  return Array.from({ length: rows }, (_, at) => (at === 0 ? [whole] : []));
}

/** As the largest table needs them; long texts of others have more lines instead. */
function widthsOf(parts: readonly Part[], scale: number): number[] {
  const widths: number[] = [];
  const [main, ...others] = parts
    .filter(({ columns }) => columns.length > 0)
    .sort((a, b) => b.rows.length - a.rows.length);
  for (const table of main ? [main, ...others] : []) {
    for (const cell of table.rows.flat().sort((a, b) => a.columns - b.columns)) {
      const last = cell.column + cell.columns - 1;
      while (widths.length <= last) widths.push(MIN_WIDTH);
      if (cell.columns > 1 && !cell.value) continue;
      const needed = widthNeeded(cell, scale);
      const least = table === main || cell.value ? needed : Math.min(needed, Math.max(LONG, needed / 2));
      const missing = Math.max(0, least - sum(widths.slice(cell.column, last + 1)));
      widths[last] = Math.min(MAX_WIDTH, (widths[last] ?? 0) + missing);
    }
  }
  // Where texts are wider than the tables, another column lies behind these.
  const texts = parts.filter(({ columns }) => columns.length === 0).flatMap(({ rows }) => rows.flat());
  const rest = Math.max(0, ...texts.map((cell) => widthNeeded(cell, scale))) - sum(widths);
  return rest > MIN_WIDTH || widths.length === 0 ? [...widths, Math.max(MIN_WIDTH, rest)] : widths;
}

function heightsOf(rows: readonly SheetCell[][], widths: readonly number[], scale: number): number[] {
  const heights = rows.map(() => HEIGHT);
  const cells = rows.flatMap((row, at) => row.map((cell) => ({ cell, at })));
  for (const { cell, at } of cells.sort((a, b) => a.cell.rows - b.cell.rows)) {
    const own = heights.slice(at, at + cell.rows);
    const room = sum(widths.slice(cell.column, cell.column + cell.columns));
    const missing = Math.max(0, heightNeeded(cell, room, scale) - sum(own));
    const higher = own.map((height) => Math.min(MAX_HEIGHT, Math.ceil(height + missing / own.length)));
    heights.splice(at, own.length, ...higher);
  }
  return heights;
}

const imagesOf = (cell: SheetCell, row: number, scale: number): Image[] =>
  cell.pictures.map(({ picture, text }, at) => ({
    content: new Blob([new Uint8Array(picture.data)]),
    contentType: picture.type === 'png' ? ('image/png' as const) : ('image/jpeg' as const),
    ...{ width: Math.round(widthOf(picture) * scale), height: Math.round(heightOf(picture) * scale), dpi: 72 },
    anchor: { row: row + 1, column: cell.column + 1 },
    offsetX: Math.round(cell.indent * scale),
    offsetY: Math.round(heightNeeded({ ...cell, pictures: cell.pictures.slice(0, at) }, Infinity, scale)),
    description: text,
  }));
