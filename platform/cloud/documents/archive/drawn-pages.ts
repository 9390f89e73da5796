import { PDFArray, PDFDict, PDFName, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { layBeneath } from '../layers';
import { PdfDocument } from '../pdfium';

const name = (text: string): PDFName => PDFName.of(text);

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

export function restoreLinks(document: PDFDocument, pages: number[], source: PDFDocument): void {
  const targets = new Map(source.getPages().map(({ ref }, index) => [ref, document.getPage(index).ref]));
  for (const index of pages) {
    const links = (source.getPage(index).node.Annots()?.asArray() ?? []).flatMap((entry) => {
      const link = source.context.lookup(entry);
      const target = link instanceof PDFDict && targetOf(link, targets);
      if (!target) return [];
      const entries = { Type: 'Annot', Subtype: 'Link', F: 4, Border: [0, 0, 0] };
      const copy = document.context.obj({ ...entries, Rect: link.lookup(name('Rect'), PDFArray).clone() });
      copy.set(...target);
      return [document.context.register(copy)];
    });
    if (links.length > 0) document.getPage(index).node.set(name('Annots'), document.context.obj(links));
  }
}

/** An address, or a page of the same document. */
function targetOf(link: PDFDict, pages: ReadonlyMap<PDFRef, PDFRef>): [PDFName, PDFDict | PDFArray] | undefined {
  const action = link.lookup(name('A'));
  if (action instanceof PDFDict && action.get(name('S')) === name('URI')) {
    const address = action.lookup(name('URI'));
    const copy = action.context.obj({ S: 'URI' });
    if (address) copy.set(name('URI'), address);
    return [name('A'), copy];
  }
  const place = link.lookup(name('Dest')) ?? (action instanceof PDFDict ? action.lookup(name('D')) : undefined);
  const page = place instanceof PDFArray ? place.get(0) : undefined;
  const target = page instanceof PDFRef && pages.get(page);
  if (!(place instanceof PDFArray) || !target) return undefined;
  const copy = place.clone();
  copy.set(0, target);
  return [name('Dest'), copy];
}
