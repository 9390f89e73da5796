import { newWidth } from './letter-widths';
import { median } from '../../usual-values';
import { heightOf, near, widthOf } from '../../area';
import type { Word } from '../lines';

/** Nobody sees a smaller difference in how wide letters are. */
const SAME = 0.015;
/** Letters that seem narrower or wider than that aren't what the document says they are. */
const LEAST = 0.4;
const MOST = 1.6;
/** The sides of shorter words say little, and signs that fill a line say nothing of its letters. */
const LETTERS = /[\p{L}\p{N}]{3}/u;
/** Large letters may be narrower than those of the new font where small ones are wider. */
const isLarge = ({ text }: Word): boolean => text === text.toUpperCase() && /\p{Lu}/u.test(text);

/** Tells by how much wider than in their new font the words of each old one are, so that they take the same room. */
export function withStretch(words: readonly Word[]): Word[] {
  const shares = new Map<string, number[]>();
  const keyOf = (word: Word): string => JSON.stringify([{ ...word.font, color: '' }, isLarge(word)]);
  for (const word of words) {
    const width = LETTERS.test(word.text) ? newWidth(word) : 0;
    if (!width) continue;
    const own = shares.get(keyOf(word)) ?? [];
    shares.set(keyOf(word), own);
    own.push((word.angle === undefined ? widthOf(word) : Math.max(widthOf(word), heightOf(word))) / width);
  }
  const stretches = new Map(Array.from(shares, ([key, own]) => [key, median(own)]));
  return words.map((word) => {
    const stretch = stretches.get(keyOf(word)) ?? 1;
    return near(stretch, 1, SAME) || stretch < LEAST || stretch > MOST
      ? word
      : { ...word, font: { ...word.font, stretch } };
  });
}
