import type { PDFDocument } from '@cantoo/pdf-lib';
import { layBeneath } from '../layers';
import { PdfDocument } from '../pdfium';

/** Pages that became one picture, since they held something that the archive file may not hold. */
export function drawnPages(before: Uint8Array, after: Uint8Array): number[] {
  const [source, result] = [before, after].map((bytes) => PdfDocument.open(bytes)) as [PdfDocument, PdfDocument];
  try {
    const hasText = (document: PdfDocument, index: number): boolean =>
      document.page(index, (page) => page.characters().some(({ text }) => text.trim()));
    return Array.from({ length: result.pageCount }, (_, index) => index).filter(
      (index) => hasText(source, index) && !hasText(result, index),
    );
  } finally {
    source.close();
    result.close();
  }
}

/** Such pages can be searched again: their text, which `texts` holds alone, lies beneath the picture. */
export async function restoreText(document: PDFDocument, pages: number[], texts: Uint8Array): Promise<void> {
  const layers = await document.embedPdf(texts, pages);
  layers.forEach((layer, at) => {
    const index = pages[at] ?? 0;
    const { x, y } = document.getPage(index).getMediaBox();
    layBeneath(document, index, layer, [[1, 0, 0, 1, x, y]]);
  });
}
