import { existsSync, readFileSync } from 'node:fs';
import { fontFile } from '../../font-files';
import { lib, scratch, scratchOf } from '../../pdfium';
import type { Font, Word } from '../lines';

/** Fonts whose letters are as wide as those of the families that everybody has. */
const FONTS: ReadonlyMap<string, string> = new Map([
  ['Arial', 'liberation/LiberationSans'],
  ['Times New Roman', 'liberation/LiberationSerif'],
  ['Courier New', 'liberation/LiberationMono'],
  ['Calibri', 'crosextra/Carlito'],
  ['Cambria', 'crosextra/Caladea'],
]);
const TRUE_TYPE = 2;
/** What the library answers for a letter that a font doesn't have; these have all, and a “W” or a dash may be as wide. */
const NO_LETTER = 1000;
const KNOWN = /[ -\u017F\u2010-\u2026]/u;
/** It shows at the end of a line alone. */
export const SOFT_HYPHEN = '\u00AD';
/** Fonts draw these letters as wide as they are high. */
const SQUARE = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303F\uFF01-\uFF60]/u;

/** Widths for a letter size of one point, by font and letter. */
const widths = new Map<string, number | undefined>();
const fonts = new Map<string, number>();
let document = 0;

function loadFont(file: string): number {
  // Makers call their styles differently.
  const path = [file, file.replace('-Regular', ''), file.replace('Italic', 'Oblique')].find((name) => existsSync(name));
  if (!path) return 0;
  document ||= lib.FPDF_CreateNewDocument();
  const bytes = readFileSync(path);
  return scratchOf(bytes, (pointer) => lib.FPDFText_LoadFont(document, pointer, bytes.length, TRUE_TYPE, true));
}

/** Programs draw small capitals in this share of the letter size. */
const SMALL = 0.8;

/** In letter sizes; undefined where nobody knows. */
export function letterWidth(font: Omit<Font, 'color'>, letter: string): number | undefined {
  const { family, bold, italic, hasSmallCapitals } = font;
  const capital = hasSmallCapitals ? letter.toUpperCase() : letter;
  if (capital !== letter) return SMALL * (letterWidth(font, capital) ?? 1);
  if (letter === SOFT_HYPHEN) return 0;
  if (SQUARE.test(letter)) return 1;
  const name = FONTS.get(family);
  if (name === undefined) return undefined;
  const file = fontFile(name, bold, italic);
  const key = `${file} ${letter}`;
  if (!widths.has(key)) {
    const font = fonts.get(file) ?? loadFont(file);
    fonts.set(file, font);
    const width = scratch(4, (p) =>
      font !== 0 && lib.FPDFFont_GetGlyphWidth(font, letter.codePointAt(0) ?? 0, NO_LETTER, p)
        ? lib.pdfium.getValue(p, 'float')
        : NO_LETTER,
    );
    widths.set(key, width === NO_LETTER && !KNOWN.test(letter) ? undefined : width / NO_LETTER);
  }
  return widths.get(key);
}

/** How wide the word is in its new font, in points; undefined where nobody knows. */
export function newWidth({ text, size, font }: Word): number | undefined {
  const { stretch = 1 } = font;
  let sum = 0;
  for (const letter of text) {
    const width = letterWidth(font, letter);
    if (width === undefined) return undefined;
    sum += width * size * stretch;
  }
  return sum;
}

export const blankWidth = ({ size, font }: Word): number =>
  (letterWidth(font, ' ') ?? 0.25) * size * (font.stretch ?? 1);
