import type { Picture } from '../pdfium';

/** In dots of 300 an inch: the sides of the cells in which the light is measured. Strokes of letters are thinner. */
const CELL = 12;
/** In cells to each side: whatever is narrower than both together is drawn, such as the head of a table. */
const REACH = 6;
/** Of 255: lighter paper is read as it is, and nothing is seen in the dark. */
const SHADED = 170;
const DARKEST = 60;
/** Paper that is darker all over is coloured, and what is lighter on it are white letters. */
const LEAST_LIT = 0.25;

/** A gray picture as if one light fell on all of it, where a hand or a phone has thrown a shadow. */
export function withEvenLight(picture: Picture): Picture {
  const { data, width, height, stride } = picture;
  const across = Math.ceil(width / CELL);
  const down = Math.ceil(height / CELL);
  const lightest = new Uint8Array(across * down);
  for (let y = 0; y < height; y += 1) {
    const row = Math.floor(y / CELL) * across;
    for (let x = 0; x < width; x += 1) {
      const cell = row + Math.floor(x / CELL);
      const value = data[y * stride + x] ?? 0;
      if (value > (lightest[cell] ?? 0)) lightest[cell] = value;
    }
  }
  const paper = spread(spread(lightest, across, Math.max), across, Math.min);
  const lit = paper.filter((light) => light >= SHADED).length;
  if (lit === paper.length || lit < paper.length * LEAST_LIT) return picture;

  const even = Buffer.alloc(width * height);
  const lightAt = (column: number, row: number): number =>
    Math.max(DARKEST, paper[Math.min(row, down - 1) * across + Math.min(column, across - 1)] ?? 0);
  for (let y = 0; y < height; y += 1) {
    // From the middle of one cell to that of the next, the light changes evenly.
    const [row, below] = partsOf(y);
    for (let x = 0; x < width; x += 1) {
      const [column, right] = partsOf(x);
      const above = lightAt(column, row) * (1 - right) + lightAt(column + 1, row) * right;
      const beneath = lightAt(column, row + 1) * (1 - right) + lightAt(column + 1, row + 1) * right;
      const light = above * (1 - below) + beneath * below;
      even[y * width + x] = Math.min(255, (255 * (data[y * stride + x] ?? 0)) / light);
    }
  }
  return { data: even, width, height, stride: width, channels: 1 };
}

function partsOf(place: number): [cell: number, rest: number] {
  const at = Math.max(0, (place + 0.5) / CELL - 0.5);
  return [Math.floor(at), at % 1];
}

/** Gives each cell the lightest, or darkest, of those around it. */
function spread(cells: Uint8Array, across: number, choose: (...values: number[]) => number): Uint8Array {
  const along = (from: Uint8Array, step: number): Uint8Array =>
    from.map((value, cell) => {
      let chosen = value;
      for (let by = -REACH; by <= REACH; by += 1) {
        const other = cell + by * step;
        const isInRow = step > 1 || Math.floor(other / across) === Math.floor(cell / across);
        if (isInRow) chosen = choose(chosen, from[other] ?? value);
      }
      return chosen;
    });
  return along(along(cells, 1), across);
}
