import type { PDFDocument } from '@cantoo/pdf-lib';
import { layBeneath } from '../layers';
import { PdfDocument } from '../pdfium';

/** Finds pages that the conversion has turned into one picture, since they held what an archive file may not. */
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

/** Makes such pages searchable again: their text, which `texts` holds without drawings, goes beneath the picture. */
export async function restoreText(document: PDFDocument, pages: number[], texts: Uint8Array): Promise<void> {
  const layers = await document.embedPdf(texts, pages);
  layers.forEach((layer, at) => {
    const index = pages[at] ?? 0;
    const { x, y } = document.getPage(index).getMediaBox();
    layBeneath(document, index, layer, [[1, 0, 0, 1, x, y]]);
  });
}
