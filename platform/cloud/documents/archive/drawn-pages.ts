/*
 * Replaces chosen pages of a PDF by pictures. PDFium's view of the document serves to choose the
 * pages and is handed on for the pictures, while the changes go into a second, editable copy; so
 * the source closes last, even after an error.
 */
import { openForEditing, saveEdited } from '../editing';
import { PdfDocument } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { replaceByPicture } from '../redaction/page-as-picture';

/** Makes pictures of the pages that are meant. */
export async function drawPages(document: Buffer, isMeant: (page: PdfPage, index: number) => boolean): Promise<Buffer> {
  const source = PdfDocument.open(document);
  try {
    const pages = Array.from({ length: source.pageCount }, (_, index) => index).filter((index) =>
      source.page(index, (page) => isMeant(page, index)),
    );
    // With no page chosen, the caller gets the very same buffer back.
    if (pages.length === 0) return document;
    const changed = await openForEditing(document);
    for (const index of pages) await replaceByPicture(changed, index, source, []);
    return await saveEdited(changed);
  } finally {
    source.close();
  }
}
