import { holds, near, sizeOf } from '../../area';
import type { Word } from '../lines';
import type { Shapes } from './shapes';
import { MARKS } from '../tolerances';
import type { Upright } from '../upright';

/** The share of a page that the ground of a cell takes at most; a larger one is behind everything. */
const MAX_SHARE = 0.5;
const WHITE = 'ffffff';
const BLACK = '000000';
/** Of 255. */
const MIN_CONTRAST = 60;

const lightnessOf = (color: string): number =>
  [0, 2, 4].reduce((sum, at) => sum + Number.parseInt(color.slice(at, at + 2), 16), 0) / 3;

/** Gives each word the color of what was painted last behind it. */
export function onGrounds(
  words: readonly Word[],
  { grounds, drawings }: Pick<Shapes, 'grounds' | 'drawings'>,
  { width, height }: Upright,
): Word[] {
  const small = [...grounds, ...drawings]
    .filter((shape) => shape.color && sizeOf(shape) < width * height * MAX_SHARE)
    .sort((a, b) => (a.objects[0] ?? 0) - (b.objects[0] ?? 0));
  if (small.length > MARKS.most) return [...words];
  return words.map((word) => {
    const color = small.findLast((ground) => holds(ground, word))?.color ?? WHITE;
    // Some patterns say that they are black, but nobody writes dark on dark.
    const isReadable = !near(lightnessOf(color), lightnessOf(word.font.color ?? BLACK), MIN_CONTRAST);
    return color === WHITE || !isReadable ? word : { ...word, ground: color };
  });
}
