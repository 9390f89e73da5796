import { heightOf, overlapAcross, overlapDown, widthOf } from '../area';
import type { Area } from '../area';
import type { Picture } from '../pdfium';
import { spotsIn } from './spots';

/** Of 255: letters stand out from their ground at one of these. */
const LEVELS = [50, 100, 150, 200, 240];
/** In dots: what is lower, nobody can read. */
const LOWEST = 4;
/** In heights: the widest letter. */
const WIDEST = 1.5;
/** Fewer are signs. */
const LEAST_LETTERS = 3;
/** Of the higher one of two letters beside each other: how high the other one is at least, and how far away at most. */
const ALIKE = 0.5;
const REACH = 1;
/** Of the lower one: how much of it stands beside the other. */
const BESIDE = 0.3;

/** Whether things stand in a row as letters do, dark or light, across or down: a quick look before a drawing is read. */
export function showsLetters(picture: Picture): boolean {
  const negative = { ...picture, data: Buffer.from(picture.data.map((dot) => 255 - dot)) };
  return [picture, negative].some((side) =>
    LEVELS.some((level) => {
      const spots = spotsIn(side, level);
      return hasRow(spots) || hasRow(spots.map(({ x0, y0, x1, y1 }) => ({ x0: y0, y0: x0, x1: y1, y1: x1 })));
    }),
  );
}

function hasRow(spots: readonly Area[]): boolean {
  const letters = spots
    .filter((spot) => heightOf(spot) >= LOWEST && widthOf(spot) < WIDEST * heightOf(spot))
    .sort((a, b) => a.x0 - b.x0);
  const lengths = letters.map(() => 1);
  return letters.some((letter, index) => {
    for (let at = index + 1; at < letters.length; at += 1) {
      const next = letters[at] as Area;
      if (next.x0 - letter.x1 > (REACH * heightOf(letter)) / ALIKE) break;
      if (isBeside(letter, next)) lengths[at] = Math.max(lengths[at] ?? 1, (lengths[index] ?? 1) + 1);
    }
    return (lengths[index] ?? 1) >= LEAST_LETTERS;
  });
}

function isBeside(letter: Area, next: Area): boolean {
  const low = Math.min(heightOf(letter), heightOf(next));
  const high = Math.max(heightOf(letter), heightOf(next));
  const isNear = -overlapAcross(letter, next) < REACH * high && next.x1 > letter.x1;
  return low > ALIKE * high && isNear && overlapDown(letter, next) > BESIDE * low;
}
