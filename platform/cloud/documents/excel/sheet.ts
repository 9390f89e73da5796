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
/** In points: of a text that can have more lines. */
const LONG = 250;
/** In points: how far columns may be off that stand below each other. */
const SAME = 10;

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
export function sheetOf(parts: readonly Part[], scale: number): Sheet {
  const [tables, texts] = [parts.filter(isTable), parts.filter((part) => !isTable(part))];
  const main = tables.toSorted((a, b) => b.columns.length - a.columns.length);
  const placed = new Map(tables.map((table) => [table, inColumnsOf(main, table)]));
  const widths = widthsOf([...placed.values()], scale);
  const room = Math.max(0, ...texts.flatMap(({ rows }) => rows.flat()).map((cell) => widthNeeded(cell, scale)));
  // Where texts are wider than the tables, another column lies behind these.
  if (room - sum(widths) > MIN_WIDTH || widths.length === 0) widths.push(Math.max(MIN_WIDTH, room - sum(widths)));
  const columns = widths.map((width) => ({ width: width / DIGIT }));
  const sheet: Sheet = { data: [], columns, widths, images: [], heights: [] };
  const addRows = (cells: readonly SheetCell[][], heights: readonly number[]): void => {
    const first = sheet.data.length;
    sheet.heights.push(...heights);
    sheet.data.push(...heights.map(() => widths.map(() => undefined)));
    cells.forEach((row, at) => {
      for (const cell of row) {
        (sheet.data[first + at] as CellObject[])[cell.column] = cellOf(cell, scale);
        sheet.images.push(...imagesOf(cell, first + at, scale));
      }
    });
  };
  parts.forEach((part, index) => {
    const above = parts[index - 1];
    const rows = placed.get(part);
    // Excel knows by them where a table ends.
    if (above && (isTable(above) || rows || part.y0 - above.y1 > WHITE)) addRows([], [HEIGHT]);
    if (rows) addRows(rows, heightsOf(rows, widths, scale));
    else
      for (const cell of part.rows.flat()) {
        const height = heightNeeded(cell, sum(widths), scale);
        const isLine = !cell.ground && !cell.strokes?.top && height === heightNeeded(cell, Infinity, scale);
        const count = Math.ceil(height / MAX_HEIGHT);
        const whole = { ...cell, isLine, rows: count, columns: isLine ? 1 : widths.length };
        addRows(
          [[whole]],
          Array.from({ length: count }, () => Math.max(HEIGHT, height / count)),
        );
      }
  });
  return sheet;
}

const isTable = ({ columns }: Part): boolean => columns.length > 0;

/** A table whose columns stand below those of a larger one has the same; others have the first. */
function inColumnsOf(tables: readonly Part[], { columns, rows }: Part): SheetCell[][] {
  const places = tables.map((table) =>
    table.columns.findIndex((_, first) =>
      columns.every((x, at) => near(x, table.columns[first + at] ?? Infinity, SAME)),
    ),
  );
  const first = Math.max(0, places.find((place) => place >= 0) ?? 0);
  return rows.map((row) => row.map((cell) => ({ ...cell, column: cell.column + first })));
}

/** As the largest table needs them; long texts of others have more lines instead. */
function widthsOf(tables: readonly SheetCell[][][], scale: number): number[] {
  const widths: number[] = [];
  tables
    .toSorted((a, b) => b.length - a.length)
    .forEach((rows, index) => {
      for (const cell of rows.flat().sort((a, b) => a.columns - b.columns)) {
        const last = cell.column + cell.columns - 1;
        while (widths.length <= last) widths.push(MIN_WIDTH);
        if (cell.columns > 1 && !cell.value) continue;
        const needed = widthNeeded(cell, scale);
        const least = index === 0 || cell.value ? needed : Math.min(needed, Math.max(LONG, needed / 2));
        const missing = Math.max(0, least - sum(widths.slice(cell.column, last + 1)));
        widths[last] = Math.min(MAX_WIDTH, (widths[last] ?? 0) + missing);
      }
    });
  return widths;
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
