import { openForEditing, saveEdited } from '../editing';
import { DocumentError } from '../methods/method';
import { PdfDocument, isDrawn, lib } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { replaceByPicture } from '../redaction/page-as-picture';

/** Every machine has a font for the others. */
const FOREIGN = /(?![\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}])\p{L}/u;
/** How a letter is drawn that only programs find, such as recognised text. */
const INVISIBLE = 3;

/**
 * Where a document doesn't bring its own font for Japanese, say, Ghostscript puts other letters in the place of these: a
 * wrong name, archived for good. Such pages become pictures.
 */
export async function drawLackingLetters(document: Buffer): Promise<Buffer> {
  const source = PdfDocument.open(document);
  try {
    const pages = Array.from({ length: source.pageCount }, (_, index) => index).filter((index) =>
      source.page(index, lacksFont),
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
  const foreign = page.characters().filter(({ text, invented }) => !invented && FOREIGN.test(text));
  const lacking = page.withText((text) =>
    foreign.filter(({ index }) => {
      const object = lib.FPDFText_GetTextObject(text, index);
      const font = lib.FPDFTextObj_GetFont(object);
      return (
        lib.FPDFTextObj_GetTextRenderMode(object) !== INVISIBLE && font !== 0 && lib.FPDFFont_GetIsEmbedded(font) === 0
      );
    }),
  );
  if (lacking.every(isDrawn)) return lacking.length > 0;
  const detail = 'The document lacks the font of some of its letters, which an archive file has to hold.';
  throw new DocumentError('FontMissing', `${detail} Save it again with its fonts.`);
}
