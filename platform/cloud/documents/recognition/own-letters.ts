import { around, heightOf, holds, overlapAcross, widthOf } from '../area';
import type { Spot } from './spots';
import type { Word } from './tesseract';

/** In heights of a word: slanted letters reach as far over those of the next one. */
const SLANT = 0.3;

/**
 * Tesseract may stretch a word over the next ones, which then begin too late and end too early: whoever hides one would leave
 * its first letter. Each letter belongs to the narrowest word that is around it.
 */
export function withOwnLetters(words: readonly Word[], spots: readonly Spot[]): Word[] {
  return words.map((word) => {
    const others = words.filter(
      (other) => other !== word && other.line === word.line && overlapAcross(word, other) > SLANT * heightOf(word),
    );
    if (others.length === 0) return word;
    const own = spots.filter(
      (spot) => holds(word, spot) && !others.some((other) => holds(other, spot) && widthOf(other) < widthOf(word)),
    );
    if (own.length === 0) return word;
    const { x0, x1 } = around(own);
    return { ...word, x0, x1 };
  });
}
