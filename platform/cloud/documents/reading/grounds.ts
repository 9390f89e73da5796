import { around, heightOf, holds, near, widthOf } from './area';
import type { Word } from './lines';
import type { Shape, Shapes } from './shapes';
import { MARKS } from './tolerances';
import type { Upright } from './upright';

/** More are a picture made of rectangles. */
const MAX_GROUNDS = 2000;
/** The share of a page that the ground of a cell takes at most; a larger one is behind everything. */
const MAX_SHARE = 0.5;
const [WHITE, BLACK] = ['ffffff', '000000'];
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
    .filter((shape) => shape.color && widthOf(shape) * heightOf(shape) < width * height * MAX_SHARE)
    .sort((a, b) => (a.objects[0] ?? 0) - (b.objects[0] ?? 0));
  if (small.length === 0 || small.length > MAX_GROUNDS) return [...words];
  return words.map((word) => {
    const color = small.findLast((ground) => holds(ground, word))?.color ?? WHITE;
    // Some patterns say that they are black, but nobody writes dark on dark.
    const isReadable = !near(lightnessOf(color), lightnessOf(word.font.color ?? BLACK), MIN_CONTRAST);
    return color === WHITE || !isReadable ? word : { ...word, ground: color };
  });
}

interface Marked {
  words: Word[];
  /** All other grounds. */
  grounds: Shape[];
  /** The page's objects that mark words. */
  objects: number[];
}

/** Marks the words of a line that a ground keeps close to, as a marker does. */
export function withMarks(words: readonly Word[], grounds: readonly Shape[]): Marked {
  const marked = new Set<Word>();
  const marks = new Set<Shape>();
  if (grounds.length > MAX_GROUNDS) return { words: [...words], grounds: [...grounds], objects: [] };
  for (const ground of grounds) {
    const own = words.filter((word) => word.ground === ground.color && holds(ground, word));
    const [word] = own;
    if (!word || heightOf(ground) > word.size * MARKS.highest) continue;
    const text = around(own);
    if (!near(text.x0, ground.x0, word.size * MARKS.room) || !near(text.x1, ground.x1, word.size * MARKS.room))
      continue;
    marks.add(ground);
    for (const each of own) marked.add(each);
  }
  return {
    words: words.map((word) => (marked.has(word) ? { ...word, isMarked: true } : word)),
    grounds: grounds.filter((ground) => !marks.has(ground)),
    objects: [...marks].flatMap((mark) => mark.objects),
  };
}
