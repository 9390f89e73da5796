import type { Image } from 'write-excel-file/universal';
import { heightOf, widthOf } from '../reading/area';
import { FONT_SIZE, cellOf, roomNeeded } from './cells';
import type { RichCell } from './cells';
import { cutAt } from './cuts';
import { Grid } from './grid';
import { columnsFor, rowsFor } from './places';
import type { SheetContent } from './sheet-content';

const MAX_ROW_HEIGHT = 400;
/** In points: how wide a digit of usual size is. */
const DIGIT = 5.25;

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
  const xs = columnsFor(content, ys);
  const grid = new Grid(xs, ys);
  // What has no table goes on where that leaves room.
  for (const text of texts.toSorted((a, b) => Number(!a.cell) - Number(!b.cell) || a.y0 - b.y0)) grid.write(text);
  // What was painted last lies above the others.
  for (const box of boxes.toReversed()) grid.draw(box);
  const widths = xs.slice(1).map((x, at) => (x - (xs[at] ?? 0)) * scale);
  for (const slot of grid.rows.flat()) {
    const room = widths.slice(slot?.left, slot?.right).reduce((sum, width) => sum + width, 0);
    if (slot)
      widths[slot.right - 1] = (widths[slot.right - 1] ?? 0) + Math.max(0, roomNeeded(slot, scale).width - room);
  }
  let bottom = 0;
  const heights = grid.rows.map((row, at) => {
    const needed = row.map((slot) => (slot?.bottom === at + 1 && slot.top === at ? roomNeeded(slot, scale).height : 0));
    const [top = 0, end = 0] = ys.slice(at);
    // A row that is higher than on the page takes that from those below, except where pictures need the room.
    const hasPicture = pictures.some(({ y0, y1 }) => y0 < end && y1 > top);
    const own = hasPicture ? (end - top) * scale : (end - (ys[0] ?? 0)) * scale - bottom;
    const height = Math.min(MAX_ROW_HEIGHT, Math.max(1, Math.ceil(4 * Math.max(own, ...needed)) / 4));
    bottom += height;
    return height;
  });
  const images = pictures.map((picture) => {
    const [row, column] = [cutAt(ys, picture.y0), cutAt(xs, picture.x0)];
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
    data: grid.rows.map((row) => row.map((slot) => slot && cellOf(slot, scale))),
    columns: widths.map((width) => ({ width: width / DIGIT })),
    images,
    heights,
  };
}
