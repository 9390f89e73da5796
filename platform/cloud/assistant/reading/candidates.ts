import { languagesIn } from './languages';
import { pagesOf } from './page-numbers';
import type { Named } from './named';
import { dataIn } from './personal-data';
import type { Word } from './words';

/** What kind of value a setting takes. */
export type ValueKind = 'code' | 'data' | 'language' | 'level' | 'pages' | 'phrase';

/** A part of a text that may be the value of a setting. */
export interface Candidate {
  /** Its first and last word. */
  readonly first: number;
  readonly last: number;
  /** As the steps' settings have it: "0", "1" for "the first two". */
  readonly values: readonly string[];
}

/** How many words a value can have. */
const LENGTHS: Partial<Record<ValueKind, number>> = { code: 3, pages: 5, phrase: 9 };
const SIGN = /^[^\p{L}\p{N}]+$/u;
/** No value goes on behind these. */
const BORDER = /^[;?:“”"„«»]$/;

/** "The last 2" don't name page 2. */
const COUNTS = /^(?:first|last)$/i;

/** What a text names by words that are known. */
const KNOWN: Partial<Record<ValueKind, (text: string) => readonly Named[]>> = {
  data: dataIn,
  language: languagesIn,
  // No other ones than the step can make.
  level: (text) =>
    [...text.matchAll(/(?<![\d\p{L}])[123]b(?!\p{L})/giu)].map(({ 0: level, index }) => ({
      value: level.toLowerCase(),
      start: index,
      end: index + level.length,
    })),
};

export function candidatesIn(text: string, words: readonly Word[], kind: ValueKind): Candidate[] {
  const known = KNOWN[kind]?.(text).map(({ value, start, end }) => ({
    first: words.findIndex((word) => word.end > start),
    last: words.findLastIndex((word) => word.start < end),
    values: value.split(','),
  }));
  if (known) return known.sort((a, b) => a.first - b.first);
  return words.flatMap((_, first) => candidatesAt(text, words, first, kind));
}

function candidatesAt(text: string, words: readonly Word[], first: number, kind: ValueKind): Candidate[] {
  const found: Candidate[] = [];
  if (kind === 'pages' && COUNTS.test(words[first - 1]?.text ?? '')) return found;
  const most = Math.min(words.length, first + (LENGTHS[kind] ?? 1));
  for (let last = first; last < most; last += 1) {
    const { text: word = '', start = 0, end = 0 } = words[last] ?? {};
    const before = words[last - 1];
    if (SIGN.test(word) && last === first) break;
    if (BORDER.test(word) || (last > first && text.slice(before?.end, start).includes('\n'))) break;
    if (kind === 'pages') {
      const pages = pagesOf(words.slice(first, last + 1).map((each) => each.text));
      if (pages.length > 0) found.push({ first, last, values: pages.map(String) });
      continue;
    }
    // "Dept.", "e.V." and "Sommer!" end with theirs, "a, b" doesn't.
    const isEnd =
      word === ')' ||
      (word === '!' && kind === 'code') ||
      (word === '.' && /^(?:\p{L}\.)*\p{L}{1,4}$/u.test(before?.text ?? ''));
    if (!SIGN.test(word) || isEnd) found.push({ first, last, values: [text.slice(words[first]?.start, end)] });
  }
  return found;
}
