import type { CellObject, Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../area';
import { sum } from '../usual-values';
import { FONT_SIZE, cellOf, heightNeeded, widthNeeded } from './cells';
import { MIN_WIDTH, growFor, inColumnsOf } from './column-widths';
import type { Part } from './parts';
import { isPlain } from './sheet-cells';
import type { SheetCell } from './sheet-cells';

/** In points, and how wide a digit of usual size is. */
const MAX_HEIGHT = 409;
const DIGIT = 5.25;
/** In points: of a row at least, and the white between two texts that becomes an empty row. */
const HEIGHT = 15;
const WHITE = 5;

interface Sheet {
  data: (CellObject | undefined)[][];
  columns: { width: number }[];
  widths: readonly number[];
  images: Image[];
  heights: number[];
}

/** How much larger a sheet is than its page, most of whose letters have this size. */
export const scaleOf = (usualSize: number): number => Math.max(1, FONT_SIZE / usualSize);

/** All parts below each other: the tables stand in the columns of the largest one, and the texts lie across all. */
export function sheetOf(found: readonly Part[], scale: number): Sheet {
  const widths: number[] = [];
  const placed = new Map<Part, Part>();
  const sizeOf = ({ rows, columns }: Part): number => rows.length * columns.length;
  const tables = found.filter((part) => sizeOf(part) > 0).sort((a, b) => sizeOf(b) - sizeOf(a));
  for (const table of tables) {
    const [main = table] = tables;
    const own = withTitles(table);
    const part = table.columns.length === main.columns.length ? own : inColumnsOf(own, main, widths, scale);
    growFor(part, widths, scale);
    placed.set(table, part);
  }
  // Where texts are wider than the tables, another column lies behind these.
  const texts = found.filter(({ columns }) => columns.length === 0).flatMap(({ rows }) => rows.flat());
  const rest = Math.max(0, ...texts.map((cell) => widthNeeded(cell, scale))) - sum(widths);
  if (rest > MIN_WIDTH || widths.length === 0) widths.push(Math.max(MIN_WIDTH, rest));
  const parts = found.map((part) => placed.get(part) ?? part);
  const rows = parts.flatMap((part, index) => {
    const above = parts[index - 1];
    // Excel knows by empty rows where a table ends.
    const isApart = above && (part.columns.length + above.columns.length > 0 || part.y0 - above.y1 > WHITE);
    const own =
      part.columns.length > 0
        ? part.rows.map((row) => row.map((cell) => (cell.columns > 1 ? onLine(cell, widths, scale) : cell)))
        : part.rows.flat().flatMap((cell) => acrossAll(cell, widths, scale));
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

/** A text alone in its row goes on over the columns beside it. */
function withTitles(table: Part): Part {
  const inPlace = (row: SheetCell[]): SheetCell[] => {
    const [title, ...others] = row.filter(({ text, pictures }) => text || pictures.length > 0);
    const isFree = (cell: SheetCell): boolean =>
      cell.ground === title?.ground && !cell.strokes?.left && !cell.strokes?.right;
    const isLong = title && title.x1 > (table.columns[title.column + 1] ?? Infinity);
    if (!isLong || others.length > 0 || title.value || !row.every(isFree)) return row;
    return [{ ...title, columns: table.columns.length - title.column, align: 'left' }];
  };
  return { ...table, rows: table.rows.map(inPlace) };
}

/** A text that goes on over empty cells beside it needs to be no wider one. */
function onLine(cell: SheetCell, widths: readonly number[], scale: number): SheetCell {
  const room = sum(widths.slice(cell.column, cell.column + cell.columns));
  const isFree = isPlain(cell) && !cell.value && cell.align === 'left';
  const isLine = isFree && heightNeeded(cell, room, scale) === heightNeeded(cell, Infinity, scale);
  return isLine ? { ...cell, isLine, columns: 1 } : cell;
}

/** A text of several lines takes all columns, and as many rows as it needs. */
function acrossAll(found: SheetCell, widths: readonly number[], scale: number): SheetCell[][] {
  const cell = onLine({ ...found, align: 'left', columns: widths.length }, widths, scale);
  const rows = Math.ceil(heightNeeded(cell, sum(widths), scale) / MAX_HEIGHT);
  return Array.from({ length: rows }, (_, at) => (at === 0 ? [{ ...cell, rows }] : []));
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
