import { PDFArray, PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { widthOf } from '../area';
import type { Area } from '../area';
import type { Looks } from './word-looks';

/** In Tesseract's documents each letter is half as wide as high. */
const LETTER_WIDTH = 0.5;
/** In percent of that: narrower letters are drawings to whoever reads the page, and an “I” would be one. */
const NARROWEST = 35;
const name = (text: string): PDFName => PDFName.of(text);
const FONT = name('f-0-0');
/** What words are for: searches, or a conversion, which writes them anew or hides them over the scan. */
export type Use = 'Found' | 'Anew' | 'Hidden' | 'Doubtful';

/** What the name of a font says of words that were read for a conversion. */
export const useOf = (font: string): Use | undefined => /-(Anew|Hidden|Doubtful)$/.exec(font)?.[1] as Use | undefined;

/**
 * Lays these words over a page of Tesseract's, in place of its own: invisible, as wide as in the picture, and in a font
 * whose name says whether they are bold, and what they are for.
 */
export async function textLayer(
  page: Buffer,
  { words, slope }: Looks,
  lines: readonly Area[],
  dpi: number,
  use: Use,
): Promise<PDFDocument> {
  const document = await PDFDocument.load(page);
  const first = document.getPage(0);
  const fonts = first.node.Resources()?.lookup(name('Font'), PDFDict);
  for (const style of ['Plain', 'Bold']) addFont(document, fonts, `${style}-${use}`, style);
  const points = 72 / dpi;
  const shown = words.map(({ word, foot, size, isBold, blank }) => {
    const write = (text: string, width: number): string => {
      const letters = Buffer.from(text, 'utf16le').swap16();
      const stretch = Math.max(NARROWEST, (100 * width) / (size * LETTER_WIDTH * (letters.length / 2)));
      return `${stretch.toFixed(3)} Tz <${letters.toString('hex')}> Tj`;
    };
    const place = [word.x0 * points, first.getHeight() - foot * points].map((side) => side.toFixed(2)).join(' ');
    const font = `/${isBold ? 'Bold' : 'Plain'} ${(size * points).toFixed(2)} Tf`;
    const written = [write(word.text, widthOf(word)), ...(blank ? [write(' ', blank)] : [])];
    return `1 ${-slope} ${slope} 1 ${place} Tm ${font} ${written.join(' ')}`;
  });
  const drawn = lines.map(({ x0, y0, x1, y1 }) => {
    // Those across go down as the texts do, and the others lean as much.
    const x = (x0 + x1) / 2;
    const y = (y0 + y1) / 2;
    const [right, down] = x1 - x0 > y1 - y0 ? [x1 - x, slope * (x1 - x)] : [-slope * (y1 - y), y1 - y];
    const ends = [-1, 1].map((side) => [(x + side * right) * points, first.getHeight() - (y + side * down) * points]);
    return `${ends.map((end) => end.map((at) => at.toFixed(2)).join(' ')).join(' m ')} l S`;
  });
  const content = document.context.flateStream(`0.7 w ${drawn.join('\n')}\nBT 3 Tr\n${shown.join('\n')}\nET`);
  first.node.set(name('Contents'), document.context.register(content));
  return document;
}

function addFont({ context }: PDFDocument, fonts: PDFDict | undefined, face: string, style: string): void {
  const font = fonts?.lookup(FONT, PDFDict).clone();
  const letters = font?.lookup(name('DescendantFonts'), PDFArray).lookup(0, PDFDict).clone();
  letters?.set(name('BaseFont'), name(`GlyphLessFont-${face}`));
  font?.set(name('DescendantFonts'), context.obj([letters && context.register(letters)]));
  if (font) fonts?.set(name(style), font);
}
