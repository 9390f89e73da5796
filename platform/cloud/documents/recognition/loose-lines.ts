import { around, heightOf, overlapAcross, overlapDown, widthOf } from '../area';
import type { Area } from '../area';
import { median } from '../usual-values';
import type { Spot } from './spots';

/** In dots of 300 an inch: the height of the smallest letters, and of the largest. */
const SMALLEST = 9;
const LARGEST = 260;
/** Of the usual height of letters: lower things are their dots, accents and commas. */
const LOWEST = 0.62;
/** In heights of the higher one: how far apart two letters of a line stand, and a letter and its sign. */
const REACH = 1.1;
const SIGN_REACH = 0.9;
/** In dots: signs around higher letters, such as a large initial, belong to other lines. */
const HIGHEST = 90;
/** In one line, the lower letter is at least so high, and beside the higher one with that share of it. */
const ALIKE = 0.38;
const BESIDE = 0.5;

/** The letters of each line, wherever it stands: what is close and of one height belongs together. */
export function looseLines(spots: readonly Spot[]): Spot[][] {
  const usual = median(spots.map(heightOf).filter((height) => height > SMALLEST && height < LARGEST));
  const lines = linesOf(spots, Math.max(SMALLEST, LOWEST * usual));
  const known = new Set(lines.flat());
  // Then those in small print.
  return [
    ...lines,
    ...linesOf(
      spots.filter((spot) => !known.has(spot)),
      SMALLEST,
    ),
  ];
}

function linesOf(spots: readonly Spot[], lowest: number): Spot[][] {
  const letters = spots
    .filter((spot) => heightOf(spot) >= lowest && heightOf(spot) < LARGEST && widthOf(spot) < 2 * LARGEST)
    .sort((a, b) => a.x0 - b.x0);
  const lines = new Map(letters.map((letter) => [letter, [letter]]));
  letters.forEach((letter, index) => {
    for (let at = index + 1; at < letters.length; at += 1) {
      const next = letters[at] as Spot;
      if (next.x0 - letter.x1 > REACH * LARGEST) break;
      if (overlapDown(letter, next) <= 0) continue;
      const low = Math.min(heightOf(letter), heightOf(next));
      const high = Math.max(heightOf(letter), heightOf(next));
      const isBeside = low > ALIKE * high && overlapDown(letter, next) > BESIDE * low;
      const line = lines.get(letter) ?? [];
      const other = lines.get(next) ?? [];
      if (line === other || !isBeside || next.x0 - letter.x1 > REACH * high) continue;
      for (const each of other) {
        line.push(each);
        lines.set(each, line);
      }
    }
  });
  const found = [...new Set(lines.values())].map((line) => ({ line, area: around(line) }));
  for (const sign of spots.filter((spot) => !lines.has(spot) && heightOf(spot) < lowest)) {
    const distance = (area: Area): number =>
      Math.max(0, -overlapAcross(area, sign)) + 3 * Math.max(0, -overlapDown(area, sign));
    const [nearest] = found
      .filter(({ area }) => distance(area) < SIGN_REACH * Math.min(heightOf(area), HIGHEST))
      .sort((a, b) => distance(a.area) - distance(b.area));
    nearest?.line.push(sign);
  }
  return found.map(({ line }) => line);
}
