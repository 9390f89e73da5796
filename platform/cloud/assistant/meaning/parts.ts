import type { Word } from '../reading/words';

/** A part of a text that can ask for something by itself. */
export interface Part {
  readonly start: number;
  readonly end: number;
  /** Its words, by their place among all of them. */
  readonly words: readonly number[];
}

/** Between sentences and clauses, and before words that begin a manner, an exception or a reason. */
const BORDER =
  /[.!?;:…]+(?=\s|$)|,(?=\s)|\n|\s[-–—]+\s|[()]|\s(?=(?:and|but|so|because|cause|otherwise|except|unless|without|with|or|one (?:for|per)|for (?:each|every))\s)|$/gi;

export function partsIn(text: string, words: readonly Word[]): Part[] {
  let next = 0;
  return [...text.matchAll(BORDER)].flatMap(({ 0: sign, index: end }) => {
    const start = next;
    next = end + sign.length;
    const own = words.flatMap((word, index) => (word.end > start && word.start < end ? index : []));
    return own.length > 0 && /[\p{L}\d]/u.test(text.slice(start, end)) ? { start, end, words: own } : [];
  });
}
