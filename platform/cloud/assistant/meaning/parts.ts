import { wordsIn } from '../reading/words';
import { strongest } from './net';
import type { Net } from './net';
import type { Standing } from './standing';

/** Longer texts say nothing new, and take the net too long. */
export const MOST_WORDS = 200;

/** A part of a text that can ask for something by itself, and what the net makes of it. */
interface Part {
  readonly start: number;
  readonly end: number;
  readonly sight: Float32Array;
  /** Its share in what speaks for a label. */
  readonly shareIn: (label: string) => number;
}

/** Between sentences and clauses, and before words that begin a manner, an exception or a reason. */
const BORDER =
  /[.!?;:…]+(?=\s|$)|,(?=\s)|\n|\s[-–—]+\s|[()]|\s(?=(?:and|but|so|because|cause|otherwise|except|unless|without|with|or|one (?:for|per)|for (?:each|every))\s)|$/gi;

export function partsIn(text: string, standing: Standing, net: Net): Part[] {
  const words = wordsIn(text).slice(0, MOST_WORDS);
  const { labels, shares, sights } = net.read(words, standing);
  const names = [...labels.keys()];
  let next = 0;
  return [...text.matchAll(BORDER)].flatMap(({ 0: sign, index: end }) => {
    const start = next;
    next = end + sign.length;
    const own = words.flatMap((word, index) => (word.end > start && word.start < end ? index : []));
    if (own.length === 0 || !/[\p{L}\d]/u.test(text.slice(start, end))) return [];
    const shareIn = (label: string): number =>
      own.reduce((sum, index) => sum + (shares[index]?.[names.indexOf(label)] ?? 0), 0);
    return { start, end, sight: strongest(own.flatMap((index) => sights[index] ?? [])), shareIn };
  });
}
