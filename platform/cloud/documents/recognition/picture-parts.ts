import { imageOf } from '../pictures/drawing';
import type { Picture } from '../pdfium';
import { around, heightOf, widthOf } from '../area';
import type { Area } from '../area';

/** White around what is cut out, and what is shown of its own surroundings, in dots. */
const WHITE = 12;
const EDGE = 2;

/** The gray picture that an image shows, without gaps between its rows. */
export async function flatPicture(image: ReturnType<typeof imageOf>): Promise<Picture> {
  const { data, info } = await image.toColourspace('b-w').raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height, stride: info.width, channels: 1 };
}

/** These parts of a picture on white paper, without what else stands between them. */
export function cutOut(picture: Picture, parts: readonly Area[], edge = EDGE): Picture {
  const whole = around(parts);
  const left = Math.floor(whole.x0) - WHITE;
  const top = Math.floor(whole.y0) - WHITE;
  const width = Math.ceil(widthOf(whole)) + 2 * WHITE;
  const height = Math.ceil(heightOf(whole)) + 2 * WHITE;
  const data = Buffer.alloc(width * height, 255);
  for (const part of parts) {
    const x0 = Math.max(0, left, part.x0 - edge);
    const x1 = Math.min(picture.width, left + width, part.x1 + edge);
    for (let y = Math.max(0, top, part.y0 - edge); y < Math.min(picture.height, top + height, part.y1 + edge); y += 1) {
      const row = y * picture.stride;
      picture.data.copy(data, (y - top) * width + x0 - left, row + x0, row + x1);
    }
  }
  return { data, width, height, stride: width, channels: 1 };
}

/** Where a place of what was cut out lies in the whole picture. */
export function inWhole<T extends Area>(place: T, parts: readonly Area[]): T {
  const { x0, y0 } = around(parts);
  const x = Math.floor(x0) - WHITE;
  const y = Math.floor(y0) - WHITE;
  return { ...place, x0: place.x0 + x, y0: place.y0 + y, x1: place.x1 + x, y1: place.y1 + y };
}

export const scaled = (picture: Picture, scale: number): Promise<Picture> =>
  scale === 1
    ? Promise.resolve(picture)
    : flatPicture(imageOf(picture).resize({ width: Math.ceil(picture.width * scale) }));
