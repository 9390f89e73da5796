import { DocumentError } from '../method';
import { OBJECT, fontName, objectsOf } from '../page-objects';
import { isDrawn, lib } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { drawPages } from './drawn-pages';

/** Every machine has a font for the others. */
export const FOREIGN = /(?![\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}])\p{L}/u;
/** Stands before the name of a font of which the document brings only the letters that it shows. */
const PART_OF_FONT = /^[A-Z]{6}\+/;
/** How a letter is drawn that only programs find, such as recognised text. */
export const INVISIBLE = 3;

/**
 * Where a document doesn't bring its own font for Japanese, say, Ghostscript puts other letters in the place of these: a
 * wrong name, archived for good. Such pages become pictures.
 */
export const drawLackingLetters = (document: Buffer): Promise<Buffer> => drawPages(document, lacksFont);

/** The maker of a font may forbid to hand it on: what it writes becomes a picture too. */
export const drawBarredFonts = (document: Buffer, barred: ReadonlySet<string>): Promise<Buffer> =>
  drawPages(document, (page) =>
    objectsOf(page).some(
      ({ type, handle }) =>
        type === OBJECT.text && barred.has(fontName(lib.FPDFTextObj_GetFont(handle)).replace(PART_OF_FONT, '')),
    ),
  );

function lacksFont(page: PdfPage): boolean {
  const lacking = lackingLetters(page).filter(({ letter }) => FOREIGN.test(letter.text));
  if (!lacking.every(({ letter }) => isDrawn(letter))) throw fontMissing();
  return lacking.length > 0;
}

export function fontMissing(): DocumentError {
  const detail = 'The document lacks the font of some of its letters, which an archive file has to hold.';
  return new DocumentError('FontMissing', `${detail} Save it again with its fonts.`);
}

/** The letters that a page shows without bringing their font, with its name. */
export function lackingLetters(page: PdfPage): { letter: Character; font: string }[] {
  const letters = page.characters().filter(({ invented, text }) => !invented && text.trim());
  const fonts = new Map<number, string | undefined>();
  return page.withText((text) =>
    letters.flatMap((letter) => {
      const object = lib.FPDFText_GetTextObject(text, letter.index);
      if (!fonts.has(object)) fonts.set(object, lackingFont(object));
      const font = fonts.get(object);
      return font === undefined ? [] : [{ letter, font }];
    }),
  );
}

function lackingFont(text: number): string | undefined {
  const font = lib.FPDFTextObj_GetFont(text);
  const isLacking = font !== 0 && lib.FPDFFont_GetIsEmbedded(font) === 0;
  if (!isLacking || lib.FPDFTextObj_GetTextRenderMode(text) === INVISIBLE) return undefined;
  return fontName(font);
}
