import { heightOf, holds, widthOf } from './area';
import type { Word } from './lines';
import type { Ground } from './shapes';
import type { Upright } from './upright';

/** More are a picture made of rectangles. */
const MAX_GROUNDS = 2000;
/** The share of a page that the ground of a cell takes at most; a larger one is behind everything. */
const MAX_SHARE = 0.5;
const WHITE = 'ffffff';

/** Gives each word the color of the last rectangle that was painted behind it. */
export function onGrounds(words: readonly Word[], grounds: readonly Ground[], { width, height }: Upright): Word[] {
  const small = grounds.filter((ground) => widthOf(ground) * heightOf(ground) < width * height * MAX_SHARE);
  if (small.length === 0 || small.length > MAX_GROUNDS) return [...words];
  return words.map((word) => {
    const color = small.findLast((ground) => holds(ground, word))?.color ?? WHITE;
    return color === WHITE ? word : { ...word, ground: color };
  });
}
