import { runsLeft } from '../reading/right-to-left';

/** Shorter ones stand in every other word. */
const MIN_LETTERS = 4;
/** A name of two letters is told apart by its capital, or by a script that needs no more for a word. */
const SHORT_NAME = /^[\p{Lu}\p{Lo}][\p{L}\p{M}]+$/u;
const WITHOUT_BLANKS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}]/u;
const BLACK = '█';
/** A date in the document's properties, which isn't part of its text. */
const DATE = /^(D:\d{4}[\dZ+'-]*|\d{4}-\d\d(-[\dTZ:.+-]*)?)$/;
/** Signs that are written in more than one way. */
const ALIKE = [`'‘’‛´\``, '"“”„«»', '-–—‐‑−'].map((signs) => [signs, `[${signs.replace('-', '\\-')}]`] as const);

/** Answers the text without the removed phrases. */
export type Cleaner = (text: string, isName?: boolean) => string;

/** Undefined where nothing was removed that could be recognised elsewhere. */
export function cleanerOf(removed: readonly string[]): Cleaner | undefined {
  const phrases = [...new Set(removed.map((phrase) => plain(phrase).replace(EDGES, '')))];
  const [long, short] = [
    phrases.filter(isLong),
    phrases.filter((phrase) => !isLong(phrase) && SHORT_NAME.test(phrase)),
  ];
  const patterns = [
    ...anyOf(long, 'giu', (phrases) => phrases),
    ...anyOf(short, 'gu', (phrases) => `(?<![\\p{L}\\p{N}])(?:${phrases})(?![\\p{L}\\p{N}])`),
  ];
  if (patterns.length === 0) return undefined;
  const black = (text: string): string => patterns.reduce((rest, pattern) => rest.replace(pattern, BLACK), text);
  const lines = ` ${long.map(wordsOf).join(' | ')} `;

  return (text, isName = false) => {
    if (DATE.test(text)) return text;
    // A bookmark may repeat only a part of a removed line.
    if (!isName && text.length <= lines.length && isLong(text) && lines.includes(` ${wordsOf(text)} `)) return BLACK;
    const rest = black(text);
    // The text keeps its own way of writing, unless a phrase is only found in the usual one.
    const usual = plain(rest);
    const last = black(usual);
    return last === usual ? rest : last;
  };
}

/** What stands around a word doesn't belong to it. */
const EDGES = /^[^\p{L}\p{N}]+|[^\p{L}\p{M}\p{N}]+$/gu;

/** Letters that are drawn as one, or put together of several, in their usual form. */
const plain = (text: string): string => text.normalize('NFKC').replaceAll('\u00AD', '');

const wordsOf = (text: string): string =>
  (
    plain(text)
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  ).join(' ');

function isLong(phrase: string): boolean {
  const { length } = phrase.replace(/\s/g, '');
  return length >= MIN_LETTERS || (length > 1 && WITHOUT_BLANKS.test(phrase));
}

function anyOf(phrases: readonly string[], flags: string, around: (phrases: string) => string): RegExp[] {
  if (phrases.length === 0) return [];
  // The longest first, so that none hides a part of another.
  const patterns = phrases
    .toSorted((a, b) => b.length - a.length)
    .map((phrase) => {
      // Some programs place joined letters so that there seem to be blanks between them.
      const gap = runsLeft(phrase) ? '\\s*' : '\\s+';
      return phrase.split(/\s+/).map(escaped).join(gap);
    });
  return [new RegExp(around(patterns.join('|')), flags)];
}

const escaped = (word: string): string =>
  Array.from(word, (sign) => {
    const alike = ALIKE.find(([signs]) => signs.includes(sign));
    return alike?.[1] ?? sign.replace(/[.*+?^${}()|[\]\\/]/, '\\$&');
  }).join('');
