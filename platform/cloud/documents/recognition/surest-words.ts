import { heightOf, overlapAcross, overlapDown, widthOf } from '../reading/area';
import type { Word } from './tesseract';

/** In percent: of the words of which one of two readings is so sure, 99 of 100 are right, and of the others every third. */
export const CERTAIN = 85;
/** How much of two words has to be one place. */
const SAME = 0.6;

/** The surer one of two readings of each word, with the other; \`others\` come from a model for all languages. */
export function surestWords(read: readonly Word[], others: readonly Word[]): Word[] {
  return read.map((word) => {
    const other = others.find((each) => isSame(word, each));
    if (!other) return word;
    // A wrong figure looks as sure as a right one.
    const most = digitsOf(word) === digitsOf(other) ? 100 : CERTAIN - 1;
    const confidence = Math.min(most, Math.max(word.confidence, other.confidence));
    // English has no accents: its model is sure of words without theirs.
    const isOther = other.confidence > word.confidence || plain(other.text) === plain(word.text);
    const [best, second] = isOther ? [other, word] : [word, other];
    return { ...best, confidence, line: word.line, second: second.text };
  });
}

const plain = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '');

const digitsOf = ({ text }: Word): string => text.replace(/\D/g, '');

const isSame = (word: Word, other: Word): boolean =>
  overlapAcross(word, other) > SAME * Math.max(widthOf(word), widthOf(other)) &&
  overlapDown(word, other) > SAME * Math.min(heightOf(word), heightOf(other));
