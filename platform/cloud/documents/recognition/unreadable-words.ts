import { lib } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';

/** Shorter ones are signs of formulas and lists. */
const MIN_LETTERS = 4;
/** Of a word's letters, how many may be without meaning. */
const MAX_SHARE = 0.5;
/** Fewer letters in such words are ornaments. */
const MIN_ON_PAGE = 12;
/** What fonts give letters that they have no name for: control signs, private ones, and ornaments. */
const MEANINGLESS = /^[\p{Cc}\p{Co}\p{Cn}\uFFFD\u2460-\u27BF]$/u;
const STEP = 4;
const LETTER = /\p{sc=Latin}/u;
const VOWEL = /[aeiouy]/iu;
/** The share of vowels in a text; every language with Latin letters has more. */
const FEWEST_VOWELS = 0.2;

/** A quick look at some of a page's letters; the words themselves tell more. */
export function mayBeUnreadable(text: number): boolean {
  const count = lib.FPDFText_CountChars(text);
  let doubtful = 0;
  for (let index = 0; index < count; index += STEP) {
    const isKnown = lib.FPDFText_HasUnicodeMapError(text, index) !== 1;
    if (isKnown && !MEANINGLESS.test(String.fromCodePoint(lib.FPDFText_GetUnicode(text, index)))) continue;
    doubtful += lib.FPDFText_IsGenerated(text, index) === 1 ? 0 : STEP;
    if (doubtful >= MIN_ON_PAGE) return true;
  }
  return false;
}

/** Words in fonts that don't say what their letters are, as many programs write them: only a picture tells them. */
export function unreadableWords(page: PdfPage, letters: readonly Character[]): Character[][] {
  const meaningless = new Set([...letters.filter(({ text }) => MEANINGLESS.test(text)), ...nonsense(page, letters)]);
  if (meaningless.size < MIN_ON_PAGE) return [];
  const words: Character[][] = [];
  for (const letter of letters) {
    const word = words.at(-1);
    // Blanks lie between letters whose numbers don't follow each other.
    if (word?.at(-1)?.index === letter.index - 1) word.push(letter);
    else words.push([letter]);
  }
  const unreadable = words.filter(
    (word) =>
      word.length >= MIN_LETTERS && word.filter((letter) => meaningless.has(letter)).length > MAX_SHARE * word.length,
  );
  return unreadable.flat().length < MIN_ON_PAGE ? [] : unreadable;
}

/** Letters whose meaning is a guess, in fonts in which the guesses make no words. */
function nonsense(page: PdfPage, letters: readonly Character[]): Character[] {
  const guessed = page.withText((text) => {
    const fonts = new Map<number, Character[]>();
    for (const letter of letters) {
      if (!LETTER.test(letter.text) || lib.FPDFText_HasUnicodeMapError(text, letter.index) !== 1) continue;
      const font = lib.FPDFTextObj_GetFont(lib.FPDFText_GetTextObject(text, letter.index));
      const known = fonts.get(font);
      if (known) known.push(letter);
      else fonts.set(font, [letter]);
    }
    return [...fonts.values()];
  });
  return guessed.flatMap((font) => {
    const vowels = font.filter((letter) => VOWEL.test(letter.text.normalize('NFD')));
    return font.length >= MIN_ON_PAGE && vowels.length < FEWEST_VOWELS * font.length ? font : [];
  });
}
