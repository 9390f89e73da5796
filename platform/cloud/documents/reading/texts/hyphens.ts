import type { Word } from '../lines';

/** A word that goes on in the next line, or has a part in common with the next one: “twenty-”, “Film-”. */
const OPEN = /\p{L}[-‐]$/u;
/** “Film- und Fernsehförderung” */
const AND = /^(?:und|oder|sowie|bzw|and|or|och|eller|og)(?![\p{L}-])/u;
/** On the web or for mail: sentences have a blank behind their stops. */
const ADDRESS = /:\/\/|@|\p{L}\.\p{Ll}{2}/u;
/** The share of lines that end within a word if a paper parts words, although its lines end anywhere. */
const LEAST_PARTED = 0.3;
/** The share of lines that end where no other does, if they may end anywhere. */
const MOST_PLACES = 0.65;

/** Tells which hyphens at the end of a line belong to their words, as far as the paper's other words know. */
export function withOwnHyphens<T extends { words: Word[] }>(pages: readonly T[]): T[] {
  const known = new Set(pages.flatMap(({ words }) => words.map(plain)));
  const lineEnds = pages.map(({ words }) => words.filter((word, at) => isLineEnd(word, words[at + 1])));
  const ends = lineEnds.flat();
  const parted = ends.filter(({ text }) => OPEN.test(text));
  const places = lineEnds.flatMap((own) => [...new Set(own.map(({ x1 }) => Math.round(x1)))]);
  const isUneven = places.length > MOST_PLACES * ends.length;
  // Where a paper parts no words, or with another sign, all do.
  const hasOwn =
    (isUneven && parted.length < LEAST_PARTED * ends.length) || parted.some(({ text }) => text.endsWith('‐'));
  const isOwn = (word: Word, next: string): boolean => {
    const [start = '', ...others] = next.split('-');
    return known.has(`${plain(word)}-${next}`) || (others.length > 0 && known.has(start));
  };
  return pages.map((page) => ({
    ...page,
    words: page.words.map((word, at) => {
      const next = page.words[at + 1];
      const hasHyphen = next && word.text.endsWith('-') && OPEN.test(word.text) && (hasOwn || isOwn(word, plain(next)));
      return hasHyphen ? { ...word, hasHyphen } : word;
    }),
  }));
}

/** Whether a sentence goes on below a word, or in the next column. */
const isLineEnd = ({ y0, size }: Word, next: Word | undefined): boolean =>
  !!next && Math.abs(next.y0 - y0) > size / 2 && /^\p{Ll}/u.test(next.text) && !AND.test(next.text);

const plain = ({ text }: Word): string => text.toLowerCase().replace(/^[^\p{L}]+|[^\p{L}]+$/gu, '');

/** How two words belong together between which a line ended: with a blank, without one, or as one that was torn. */
export function joinOf({ text, hasHyphen }: Word, { text: next }: Word): 'apart' | 'joined' | 'torn' {
  if (isTornAddress(text, next)) return 'joined';
  // “C15-16”, which had no room in its line.
  if (/\d[-‐–]$/.test(text) && /^\d/.test(next)) return 'joined';
  if (!OPEN.test(text) || !/^\p{L}/u.test(next) || AND.test(next)) return 'apart';
  return /^\p{Ll}/u.test(next) && !hasHyphen ? 'torn' : 'joined';
}

const isTornAddress = (text: string, next: string): boolean =>
  (/[^-‐][-‐]$/u.test(text) && ADDRESS.test(text + next)) ||
  (/(?:https?:|www\.)(?:\S*[/.])?$/u.test(text) && /^\/|[/.]\p{L}/u.test(next));
