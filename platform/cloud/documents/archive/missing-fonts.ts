import { openForEditing, saveEdited } from '../editing';
import { DocumentError } from '../methods/method';
import { OBJECT, objectsOf } from '../page-objects';
import { PdfDocument, isDrawn, lib, scratch } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { replaceByPicture } from '../redaction/page-as-picture';

/** Every machine has a font for the others. */
export const FOREIGN = /(?![\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}])\p{L}/u;
/** How a letter is drawn that only programs find, such as recognised text. */
const INVISIBLE = 3;

/**
 * Where a document doesn't bring its own font for Japanese, say, Ghostscript puts other letters in the place of these: a
 * wrong name, archived for good. Such pages become pictures.
 */
export const drawLackingLetters = (document: Buffer): Promise<Buffer> => drawPages(document, lacksFont);

/** The maker of a font may forbid to hand it on: what it writes becomes a picture too. */
export const drawBarredFonts = (document: Buffer, barred: ReadonlySet<string>): Promise<Buffer> =>
  drawPages(document, (page) =>
    objectsOf(page).some(
      ({ type, handle }) => type === OBJECT.text && barred.has(nameOf(lib.FPDFTextObj_GetFont(handle))),
    ),
  );

/** Makes pictures of the pages that are meant. */
export async function drawPages(document: Buffer, isMeant: (page: PdfPage, index: number) => boolean): Promise<Buffer> {
  const source = PdfDocument.open(document);
  try {
    const pages = Array.from({ length: source.pageCount }, (_, index) => index).filter((index) =>
      source.page(index, (page) => isMeant(page, index)),
    );
    if (pages.length === 0) return document;
    const changed = await openForEditing(document);
    for (const index of pages) await replaceByPicture(changed, index, source, []);
    return await saveEdited(changed);
  } finally {
    source.close();
  }
}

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
  return nameOf(font);
}

export const nameOf = (font: number): string =>
  scratch(256, (p) => (lib.FPDFFont_GetBaseFontName(font, p, 256) > 0 ? lib.pdfium.UTF8ToString(p) : ''));
