import { PDFDocument } from '@cantoo/pdf-lib';
import { needsPassword } from './methods/method';
import { PdfDocument } from './pdfium';

/** A document whose objects can be changed. Damage that PDFium can read past is repaired first. */
export async function openForEditing(bytes: Uint8Array): Promise<PDFDocument> {
  const source = PdfDocument.open(bytes);
  try {
    // Saving the changed document would remove its protection.
    if (source.isProtected) throw needsPassword();
    const document = await load(bytes).catch(() => undefined);
    return document?.getPageCount() === source.pageCount ? document : await load(source.save());
  } finally {
    source.close();
  }
}

const load = (bytes: Uint8Array): Promise<PDFDocument> => PDFDocument.load(bytes, { updateMetadata: false });

export const saveEdited = async (document: PDFDocument): Promise<Buffer> =>
  Buffer.from(await document.save({ updateFieldAppearances: false }));
