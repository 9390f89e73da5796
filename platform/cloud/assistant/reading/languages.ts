import type { Named } from './named';

/** OCR reads these, as its setting has them. */
const READ = 'english german french spanish italian portuguese dutch finnish swedish danish norwegian'.split(' ');

const LETTERS = Array.from({ length: 26 }, (_, index) => String.fromCodePoint(97 + index));
const CODES = LETTERS.flatMap((first) => LETTERS.map((second) => first + second));
const LANGUAGES = new Intl.DisplayNames('en', { type: 'language', fallback: 'none' });
const COUNTRIES = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' });
const nameOf = (language: string): string => LANGUAGES.of(language)?.toLowerCase() ?? '';
const OTHERS = new Set(CODES.map(nameOf).filter((name) => /^\p{L}{4,}$/u.test(name) && !READ.includes(name)));
/** "The sheets from Italy" */
const SPOKEN = new Map(
  CODES.map((code) => [
    COUNTRIES.of(code.toUpperCase())?.toLowerCase(),
    nameOf(new Intl.Locale(`und-${code}`).maximize().language),
  ]),
);

function languageOf(word: string): string | undefined {
  const known = [word, SPOKEN.get(word) ?? ''].find((name) => READ.includes(name));
  if (known) return known;
  if (OTHERS.has(word)) return '';
  return undefined;
}

/** The languages that a text names; "" for those that OCR doesn't read. */
export const languagesIn = (text: string): Named[] =>
  [...text.matchAll(/\p{L}{4,}/gu)].flatMap(({ 0: all, index }) => {
    const value = languageOf(all.toLowerCase());
    return value === undefined ? [] : { value, start: index, end: index + all.length };
  });
