import type { CellObject, Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../reading/area';
import { FONT_SIZE, cellOf, heightNeeded, widthNeeded } from './cells';
import { inRows } from './sheet-cells';
import type { SheetCell } from './sheet-cells';
import type { Part } from './sheet-part';

/** In points, and how wide a digit of usual size is. */
const [MIN_WIDTH, MAX_WIDTH, MAX_HEIGHT, DIGIT] = [12, 1300, 409, 5.25];
/** Of a row at least, and in sizes of its letters that of a text that has one line. */
const [HEIGHT, ONE_LINE] = [15, 1.7];

interface Sheet {
  data: (CellObject | undefined)[][];
  columns: { width: number }[];
  images: Image[];
  heights: number[];
}

/** How much larger a sheet is than its page, most of whose letters have this size. */
export const scaleOf = (usualSize: number): number => Math.max(1, FONT_SIZE / usualSize);

const sum = (numbers: readonly number[]): number => numbers.reduce((all, each) => all + each, 0);

type Shown = SheetCell & {
  /** Whether it is a text of one line, which goes on over the empty cells beside it. */
  isLine: boolean;
  /** Whether nothing stands behind it. */
  isLast: boolean;
};

/** Each with the cells over which it goes on: none reaches over another. */
function whole({ columns, rows, cells }: Part): Shown[] {
  const found = inRows(cells, rows.length);
  return found.flatMap((row, at) =>
    row.map((cell) => {
      const next = Math.min(...row.flatMap(({ column }) => (column > cell.column ? [column] : [])));
      const isLine = cell.isFree && heightOf(cell) < ONE_LINE * (cell.lines[0]?.[0]?.size ?? 0);
      const end = Math.min(next, isLine ? columns.length : cell.column + cell.columns);
      const isBelow = (other: SheetCell): boolean => other.column < end && other.column + other.columns > cell.column;
      const free = found.slice(at + 1, at + cell.rows).findIndex((others) => others.some(isBelow));
      return {
        ...cell,
        isLine,
        isLast: next === Infinity,
        columns: end - cell.column,
        rows: free < 0 ? cell.rows : free + 1,
      };
    }),
  );
}

export function sheetOf(part: Part, scale: number): Sheet {
  const { columns, rows } = part;
  const cells = whole(part);
  const widths = columns.map(({ x0, x1 }, at) =>
    Math.max(MIN_WIDTH, (Math.max(x1, columns[at + 1]?.x0 ?? x1) - x0) * scale),
  );
  const roomOf = (cell: SheetCell): number => sum(widths.slice(cell.column, cell.column + cell.columns));
  for (const cell of cells.toSorted((a, b) => a.columns - b.columns)) {
    // Other texts have more lines instead.
    if (cell.isFree && (cell.isLast || !cell.isLine) && columns.length > 1) continue;
    const last = cell.column + cell.columns - 1;
    const missing = widthNeeded(cell, scale, roomOf(cell)) - roomOf(cell);
    widths[last] = Math.min(MAX_WIDTH, (widths[last] ?? 0) + Math.max(0, missing));
  }
  const heights = rows.map(() => HEIGHT);
  for (const cell of cells.toSorted((a, b) => a.rows - b.rows)) {
    const own = heights.slice(cell.row, cell.row + cell.rows);
    const missing = heightNeeded(cell, cell.isLine ? Infinity : roomOf(cell), scale) - sum(own);
    const higher = own.map((height) => Math.min(MAX_HEIGHT, Math.ceil(height + Math.max(0, missing) / own.length)));
    heights.splice(cell.row, own.length, ...higher);
  }
  const data: Sheet['data'] = rows.map(() => columns.map(() => undefined));
  for (const cell of cells) (data[cell.row] as CellObject[])[cell.column] = cellOf(cell, cell.isLine, scale);
  const images = cells.flatMap((cell) =>
    cell.pictures.map(({ picture, text }, at) => ({
      content: new Blob([new Uint8Array(picture.data)]),
      contentType: picture.type === 'png' ? ('image/png' as const) : ('image/jpeg' as const),
      ...{ width: Math.round(widthOf(picture) * scale), height: Math.round(heightOf(picture) * scale), dpi: 72 },
      anchor: { row: cell.row + 1, column: cell.column + 1 },
      offsetX: Math.round(cell.indent * scale),
      offsetY: Math.round(heightNeeded({ ...cell, pictures: cell.pictures.slice(0, at) }, roomOf(cell), scale)),
      description: text,
    })),
  );
  return { data, columns: widths.map((width) => ({ width: width / DIGIT })), images, heights };
}
