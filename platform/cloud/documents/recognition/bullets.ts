import { around, heightOf, holds, near, overlapAcross, overlapDown, sizeOf, widthOf } from '../area';
import type { Spot } from './spots';
import type { Word } from './tesseract';

/** The share of its square that a dot fills; letters and rings fill less. */
const FULL = 0.65;
/** In heights of the words beside it: how high it is, how far it is from its text, and how much white stands before it. */
const LEAST = 0.3;
const MOST = 0.62;
const ROOM = 6;

/** Tesseract takes the dots of lists for letters: a full dot that begins a line, at the height of its small letters, is one. */
export function withBullets(words: readonly Word[], spots: readonly Spot[]): Word[] {
  const free = spots.filter(
    (spot) => isRound(spot) && !words.some((word) => word.text.length > 2 && holds(word, spot)),
  );
  const bullets = free.flatMap((spot): Word[] => {
    const beside = words.filter((word) => {
      const height = heightOf(spot) / heightOf(word);
      const middle = (spot.y0 + spot.y1 - 2 * word.y0) / 2 / heightOf(word);
      return word.text.length > 1 && height > LEAST && height < MOST && near(middle, 0.55, 0.2);
    });
    const gapTo = (word: Word): number => -overlapAcross(word, spot) / heightOf(word);
    const next = beside.find((word) => word.x0 > spot.x1 && gapTo(word) > 0.3 && gapTo(word) < ROOM);
    // In a bad copy, an “a” is a dot as well.
    const isBefore = (other: Spot): boolean => other.x1 <= spot.x0 && overlapDown(other, spot) > 0;
    const isFirst = !spots.some((other) => isBefore(other) && spot.x0 - other.x1 < ROOM * heightOf(next ?? spot));
    return next && isFirst ? [{ ...next, ...around([spot]), text: '•', confidence: 100 }] : [];
  });
  const isBullet = ({ text, ...area }: Word): boolean =>
    text.length < 3 && bullets.some((dot) => overlapAcross(dot, area) > 0 && overlapDown(dot, area) > 0);
  // Others of the same list are too faint to be round.
  const isLike = ({ text, x0 }: Word): boolean =>
    /^[^\p{L}\p{N}]$/u.test(text) && bullets.some((dot) => near(dot.x0, x0, heightOf(dot)));
  return [
    ...words.filter((word) => !isBullet(word)).map((word) => (isLike(word) ? { ...word, text: '•' } : word)),
    ...bullets,
  ];
}

const isRound = (spot: Spot): boolean =>
  near(widthOf(spot), heightOf(spot), 0.25 * heightOf(spot)) && spot.dots > FULL * sizeOf(spot);
