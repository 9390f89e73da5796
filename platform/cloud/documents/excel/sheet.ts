import type { Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../reading/area';
import { median } from '../usual-values';
import { FONT_SIZE, cellOf, heightNeeded, inPossibleCells, linesOf, widthNeeded } from './cells';
import type { RichCell } from './cells';
import { stripAt } from './cuts';
import { Grid } from './grid';
import { columnsFor, rowsFor, rowsOf } from './places';
import type { SheetContent } from './sheet-content';
import type { SheetText } from './sheet-texts';

const MAX_ROW_HEIGHT = 400;
/** In points: how wide a digit of usual size is. */
const DIGIT = 5.25;
/** Of usual texts: a higher one may stand beside several. */
const TALL = 1.5;
/** In points: a side of cells lies no further within a text. */
const INSIDE = 5.5;

interface Sheet {
  data: (RichCell | undefined)[][];
  columns: { width: number }[];
  images: Image[];
  heights: number[];
}

/** How much larger a sheet is than its page, most of whose letters have this size. */
export const scaleOf = (usualSize: number): number => Math.max(1, FONT_SIZE / usualSize);

/** The tables with their columns and rows, and around them all else that a page shows, where it stood. */
export function sheetOf(content: SheetContent, scale: number): Sheet {
  const { texts, boxes, pictures } = content;
  const ys = rowsFor(content);
  const usual = median(texts.map(heightOf));
  const spanOf = (text: SheetText): [number, number] =>
    rowsOf(ys, text, text.cell || heightOf(text) > TALL * usual ? INSIDE : Infinity);
  const xs = columnsFor(content, (text) => spanOf(text)[0]);
  const grid = new Grid(xs, ys);
  const isLoose = (text: SheetText): number => Number(!text.cell);
  // What has no table goes on where that leaves room.
  for (const text of texts.toSorted((a, b) => isLoose(a) - isLoose(b) || a.y0 - b.y0))
    grid.write(text, ...spanOf(text));
  // What was painted last lies above the others.
  for (const box of boxes.toReversed()) grid.draw(box);
  const slots = grid.rows;
  const widths = xs.slice(1).map((x, at) => (x - (xs[at] ?? 0)) * scale);
  const roomFor = ({ left, right }: { left: number; right: number }): number =>
    widths.slice(left, right).reduce((sum, width) => sum + width, 0);
  for (const slot of slots.flat())
    if (slot)
      widths[slot.right - 1] = (widths[slot.right - 1] ?? 0) + Math.max(0, widthNeeded(slot, scale) - roomFor(slot));
  let bottom = 0;
  const rows = slots.flatMap((row, at) => {
    const lines = row.map((slot) => (slot ? linesOf(slot, roomFor(slot), scale) : 0));
    const needed = row.map((slot, index) =>
      slot && slot.bottom - slot.top === 1 ? heightNeeded(slot, lines[index] ?? 0, scale) : 0,
    );
    const [top = 0, end = 0] = ys.slice(at);
    // A row that is higher than on the page takes that from those below, except where pictures need the room.
    const hasPicture = pictures.some(({ y0, y1 }) => y0 < end && y1 > top);
    const own = hasPicture ? (end - top) * scale : (end - (ys[0] ?? 0)) * scale - bottom;
    const height = Math.min(MAX_ROW_HEIGHT, Math.max(1, Math.ceil(4 * Math.max(own, ...needed)) / 4));
    bottom += height;
    return inPossibleCells(row.map((slot, index) => slot && cellOf(slot, lines[index] ?? 0, scale))).map((cells) => ({
      cells,
      height,
    }));
  });
  const images = pictures.map((picture) => {
    const [row, column] = [stripAt(ys, picture.y0), stripAt(xs, picture.x0)];
    return {
      content: new Blob([new Uint8Array(picture.data)]),
      contentType: picture.type === 'png' ? 'image/png' : 'image/jpeg',
      ...{ width: Math.round(widthOf(picture) * scale), height: Math.round(heightOf(picture) * scale), dpi: 72 },
      anchor: { row: row + 1, column: column + 1 },
      offsetX: Math.max(0, Math.round((picture.x0 - (xs[column] ?? 0)) * scale)),
      offsetY: Math.max(0, Math.round((picture.y0 - (ys[row] ?? 0)) * scale)),
      description: picture.text,
    };
  });
  return {
    data: rows.map(({ cells }) => cells),
    columns: widths.map((width) => ({ width: width / DIGIT })),
    images,
    heights: rows.map(({ height }) => height),
  };
}
