import type { Named } from './named';

/** OCR reads these, as its setting has them. */
const READ = 'english german french spanish italian portuguese dutch finnish swedish danish norwegian'.split(' ');

const LETTERS = Array.from({ length: 26 }, (_, index) => String.fromCodePoint(97 + index));
const CODES = LETTERS.flatMap((first) => LETTERS.map((second) => first + second));
const LANGUAGES = new Intl.DisplayNames('en', { type: 'language', fallback: 'none' });
const nameOf = (language: string): string => LANGUAGES.of(language)?.toLowerCase() ?? '';
const OTHERS = new Set(CODES.map(nameOf).filter((name) => /^\p{L}{4,}$/u.test(name) && !READ.includes(name)));
/** The languages that a text names; "" for those that OCR doesn't read. */
export const languagesIn = (text: string): Named[] =>
  [...text.matchAll(/\p{L}{4,}/gu)].flatMap(({ 0: all, index }) => {
    const word = all.toLowerCase();
    const isRead = READ.includes(word);
    return isRead || OTHERS.has(word) ? { value: isRead ? word : '', start: index, end: index + all.length } : [];
  });
