import type { Span } from '../personal-data/spans';
import { foldText, foldWithPlaces } from './folded-text';

/** Shorter words stand in every other one, and shorter numbers in longer ones: they have to stand alone. */
const [LONG_WORD, LONG_NUMBER] = [4, 6];
/** Scripts in which words stand without blanks, and two letters are a name. */
const WITHOUT_BLANKS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Thai}]/u;
const SIGN = /[\p{L}\p{M}\p{N}]/u;
const FIGURE = /\d/;
/** What may stand between two words, or between the groups of a number. */
const [BETWEEN_WORDS, BETWEEN_FIGURES] = ['[^\\p{L}\\p{N}]{0,3}', '[^\\p{L}\\p{N}\\n]{0,3}'];
/** A line may end within a word. */
const WITHIN_WORD = '(?:[-‐\\u00AD]\\s?)?';

/** Where a text says something, in the order of the text. */
export type WordSearch = (text: string) => Span[];

/**
 * Letters and digits alone count: neither case, accents and signs nor how a number is grouped keep a word from being
 * found, on a page or anywhere else in a file.
 */
export function searchFor(words: readonly string[]): WordSearch {
  // The longest first, so that none hides a part of another.
  const patterns = [...new Set(words.map(patternOf))].filter(Boolean).sort((a, b) => b.length - a.length);
  if (patterns.length === 0) return () => [];
  const pattern = new RegExp(patterns.join('|'), 'gu');
  return (text) => {
    const { folded, places } = foldWithPlaces(text);
    return Array.from(folded.matchAll(pattern), ({ 0: hit, index }) => ({
      from: places[index] ?? 0,
      to: places[index + hit.length] ?? text.length,
    }));
  };
}

function patternOf(word: string): string {
  const folded = foldText(word).trim();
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
    const within = isNumber && FIGURE.test(last + sign) ? BETWEEN_FIGURES : WITHIN_WORD;
    // On a scan nobody can tell the letter O of a number plate from a zero.
    pattern += (last && (gap || within)) + (figures > 0 && /[o0]/.test(sign) ? '[o0]' : sign);
    [last, gap] = [sign, ''];
  }
  return isNumber
    ? pattern
    : `${FIGURE.test(signs[0] ?? '') ? '(?<!\\d)' : ''}${pattern}${FIGURE.test(last) ? '(?!\\d)' : ''}`;
}

/** Exactly as it is written, and no part of something longer. */
function alone(folded: string, neighbour: string): string {
  const written = folded.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&').replace(/\s+/g, '\\s*');
  const [start, end] = [SIGN.test(folded.charAt(0)), SIGN.test(folded.slice(-1))];
  return `${start ? `(?<!${neighbour})` : ''}${written}${end ? `(?!${neighbour})` : ''}`;
}
