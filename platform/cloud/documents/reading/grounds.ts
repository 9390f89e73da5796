import { heightOf, holds, widthOf } from './area';
import type { Word } from './lines';
import type { Shapes } from './shapes';
import type { Upright } from './upright';

/** More are a picture made of rectangles. */
const MAX_GROUNDS = 2000;
/** The share of a page that the ground of a cell takes at most; a larger one is behind everything. */
const MAX_SHARE = 0.5;
const WHITE = 'ffffff';

/** Gives each word the color of what was painted last behind it. */
export function onGrounds(
  words: readonly Word[],
  { grounds, drawings }: Pick<Shapes, 'grounds' | 'drawings'>,
  { width, height }: Upright,
): Word[] {
  const small = [...grounds, ...drawings]
    .filter((shape) => shape.color && widthOf(shape) * heightOf(shape) < width * height * MAX_SHARE)
    .sort((a, b) => (a.objects[0] ?? 0) - (b.objects[0] ?? 0));
  if (small.length === 0 || small.length > MAX_GROUNDS) return [...words];
  return words.map((word) => {
    const color = small.findLast((ground) => holds(ground, word))?.color ?? WHITE;
    return color === WHITE ? word : { ...word, ground: color };
  });
}
