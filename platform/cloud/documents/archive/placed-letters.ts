/*
 * Lists the letters of a page with their rounded places and fonts. `readLetters` collects them in
 * the library's order and joins those that share a place; `placedLetters` then drops signs that
 * may be mirrored, which it can tell only once all lines are known.
 */
import { isLineEndHyphen, lib, scratch } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { runsLeft } from '../reading/letters/right-to-left';

/** A letter of a page with its place; a ligature such as “ti” counts as one letter. */
interface PlacedLetter {
  text: string;
  /** In quarters of a point on the page as it is shown. */
  x: number;
  y: number;
  font: string;
}

const PER_POINT = 4;
/** Beside text that is read from the right, the library turns these round. */
const TURNED = /^[\p{Bidi_M}“”‘’]$/u;

export function placedLetters(page: PdfPage): PlacedLetter[] {
  const letters = page.withText((text) => readLetters(page, text));
  // A line is the set of letters with exactly the same rounded `y`.
  const lines = new Set(letters.filter(({ text }) => runsLeft(text)).map(({ y }) => y));
  // Places are collected, not letters, so whatever else lies on a doubtful place is dropped with
  // it.
  const doubtful = new Set(letters.filter(({ text, y }) => lines.has(y) && TURNED.test(text)).map(placeOf));
  return letters.filter((letter) => !doubtful.has(placeOf(letter)));
}

export const placeOf = ({ x, y }: Pick<PlacedLetter, 'x' | 'y'>): string => `${x} ${y}`;

function readLetters(page: PdfPage, text: number): PlacedLetter[] {
  // A page 595 points wide becomes 2380 units, and `y` counts from the top.
  const width = Math.round(page.width * PER_POINT);
  const height = Math.round(page.height * PER_POINT);
  const letters: PlacedLetter[] = [];
  // Layout of the buffer: the origin as two doubles at 0 and 8, the rounded place as two integers
  // at 16 and 20, the font's flags at 24, and its name in up to 250 bytes from 32.
  scratch(288, (p) => {
    for (let index = 0; index < lib.FPDFText_CountChars(text); index += 1) {
      const code = lib.FPDFText_GetUnicode(text, index);
      // `String.fromCodePoint` would throw above 0x10ffff.
      if (lib.FPDFText_IsGenerated(text, index) === 1 || code === 0 || code > 0x10ffff) continue;
      lib.FPDFText_GetCharOrigin(text, index, p, p + 8);
      const left = lib.pdfium.getValue(p, 'double');
      const bottom = lib.pdfium.getValue(p + 8, 'double');
      lib.FPDF_PageToDevice(page.handle, 0, 0, width, height, 0, left, bottom, p + 16, p + 20);
      const x = lib.pdfium.getValue(p + 16, 'i32');
      const y = lib.pdfium.getValue(p + 20, 'i32');
      const sign = String.fromCodePoint(code);
      const letter = isLineEndHyphen(sign) ? '-' : sign;
      const last = letters.at(-1);
      // The “t” and “i” of one ligature have the same origin and become “ti”; blanks never join.
      if (last?.x === x && last.y === y && last.text.trim() && letter.trim()) last.text += letter;
      else {
        const hasName = lib.FPDFText_GetFontInfo(text, index, p + 32, 250, p + 24) > 0;
        letters.push({ text: letter, x, y, font: hasName ? lib.pdfium.UTF8ToString(p + 32) : '' });
      }
    }
  });
  return letters;
}
