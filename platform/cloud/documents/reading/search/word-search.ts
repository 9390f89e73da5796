import { withoutInner } from '../../personal-data/spans';
import type { Span } from '../../personal-data/spans';
import { WITHOUT_BLANKS, foldText, foldWithPlaces } from '../../folded-text';

/** Shorter words stand in every other one, and shorter numbers in longer ones: they have to stand alone. */
const LONG_WORD = 4;
const LONG_NUMBER = 6;
const SIGN = /[\p{L}\p{M}\p{N}]/u;
const FIGURE = /\d/;
const THOUSANDS = /^(\d{1,2})[ .,']?(\d{3})$/;
const SURROGATE = /[\uD800-\uDFFF]/;
/** Of how many signs the beginning of a word is looked at, by its length. */
const BEGINNINGS = [8, 3];
const LONGEST = Math.max(...BEGINNINGS);
/** Stands where a text may go on in another place, and so within a word as well as behind it. */
export const JOINT = '\u2028';
/** What may stand between two words, or between the groups of a number. */
const BETWEEN_WORDS = '[^\\p{L}\\p{N}]{0,4}';
const BETWEEN_FIGURES = '[^\\p{L}\\p{N}\\n]{0,3}';
/** The numbers of notes and lines, which also stand between two words. */
const NOTES = '(?:\\d{1,3}[^\\p{L}\\p{N}]{1,3}){0,2}';
/** A line may end within a word. */
const WITHIN_WORD = `(?:[-‐\\u00AD]\\s?|${JOINT})?`;
/** The first word, or more where it is short. */
const BEGINNING = /^(?:[\p{L}\p{M}\p{N}][^\p{L}\p{M}\p{N}]*?){3,}?(?![\p{L}\p{M}\p{N}])/u;

/** Where a text says something, in the order of the text. */
export type WordSearch = (text: string) => Span[];

/**
 * Letters and digits alone count: neither case, accents and signs nor how a number is grouped keep a word from being
 * found, on a page or anywhere else in a file.
 */
export function searchFor(words: readonly string[]): WordSearch {
  // A document may have thousands of names. Most places are the beginning of none, so these are told apart first.
  const beginnings = new Map<string, string[]>();
  const others: string[] = [];
  for (const word of new Set(words.map((text) => foldText(text).trim()))) {
    const pattern = patternOf(word);
    const beginning = beginningOf(word);
    if (!pattern) continue;
    const alike = beginning ? (beginnings.get(beginning) ?? []) : others;
    alike.push(pattern);
    if (beginning) beginnings.set(beginning, alike);
  }
  const atBeginning = new Map(Array.from(beginnings, ([beginning, some]) => [beginning, anyOf(some, 'uy')]));
  const anywhere = others.length > 0 ? anyOf(others, 'gu') : undefined;
  return (text) => {
    const { folded, places } = foldWithPlaces(text);
    const found = Array.from(anywhere ? folded.matchAll(anywhere) : [], ({ 0: hit, index }) => [
      index,
      index + hit.length,
    ]);
    let beginning = '';
    let at: number[] = [];
    for (let index = 0; index < folded.length && atBeginning.size > 0; index += 1) {
      const sign = folded.charAt(index);
      if (!SIGN.test(sign)) continue;
      beginning = (beginning + (sign === 'o' ? '0' : sign)).slice(-LONGEST);
      at = [...at, index].slice(-LONGEST);
      for (const length of BEGINNINGS) {
        const pattern = atBeginning.get(beginning.slice(-length));
        const start = at.at(-length);
        if (!pattern || start === undefined) continue;
        pattern.lastIndex = start;
        if (pattern.test(folded)) found.push([start, pattern.lastIndex]);
      }
    }
    return withoutInner(
      found.map(([from = 0, to = 0]) => ({ from: places[from] ?? 0, to: places[to] ?? text.length })),
    );
  };
}

/** The longest first, so that none hides a part of another. */
const anyOf = (patterns: readonly string[], flags: string): RegExp =>
  new RegExp(patterns.toSorted((a, b) => b.length - a.length).join('|'), flags);

/** The first letters and digits of a text, if it begins with one. */
function beginningOf(word: string): string {
  const signs = (BEGINNING.exec(word)?.[0] ?? '').split('').filter((sign) => SIGN.test(sign));
  const length = BEGINNINGS.find((count) => signs.length >= count);
  return length && !SURROGATE.test(word) ? signs.slice(0, length).join('').replaceAll('o', '0') : '';
}

function patternOf(folded: string): string {
  const signs = Array.from(folded).filter((sign) => SIGN.test(sign));
  const figures = signs.filter((sign) => FIGURE.test(sign)).length;
  const isNumber = figures >= LONG_NUMBER;
  const isShort = figures === signs.length ? !isNumber : signs.length < LONG_WORD && !WITHOUT_BLANKS.test(folded);
  if (isShort) return alone(folded, figures >= LONG_WORD ? FIGURE.source : SIGN.source);
  let pattern = '';
  let last = '';
  let gap = '';
  for (const sign of folded) {
    if (!SIGN.test(sign)) {
      gap = BETWEEN_WORDS;
      continue;
    }
    const hasFigure = FIGURE.test(last + sign);
    const between = gap && (hasFigure ? gap : gap + NOTES);
    const within = isNumber && hasFigure ? BETWEEN_FIGURES : WITHIN_WORD;
    // On a scan nobody can tell the letter O of a number plate from a zero.
    pattern += (last && (between || within)) + (figures > 0 && /[o0]/.test(sign) ? '[o0]' : sign);
    [last, gap] = [sign, ''];
  }
  return isNumber
    ? pattern
    : `${FIGURE.test(signs[0] ?? '') ? '(?<!\\d)' : ''}${pattern}${FIGURE.test(last) ? '(?!\\d)' : ''}`;
}

/** Exactly as it is written, but for the sign after its thousands, and no part of something longer. */
function alone(folded: string, neighbour: string): string {
  // Three letters may be parted as well, but two small words often stand where two lines meet.
  const within = /^\p{L}{3}$/u.test(folded) ? `${JOINT}?` : '';
  const written = THOUSANDS.test(folded)
    ? folded.replace(THOUSANDS, "$1[ .,']?$2")
    : Array.from(folded, (sign) => sign.replace(/[.*+?^${}()|[\]\\/]/, '\\$&'))
        .join(within)
        .replace(/\s+/g, '\\s*')
        // An amount, whatever parts its decimals.
        .replace(/(?<=\d)\\\.(?=\d)/g, '[.,]');
  const start = SIGN.test(folded.charAt(0));
  const end = SIGN.test(folded.slice(-1));
  return `${start ? `(?<!${neighbour})` : ''}${written}${end ? `(?!${neighbour})` : ''}`;
}
