import { flatten } from '../pdf-operations';
import { lib, withDocument } from '../pdfium';
import type { PdfPage } from '../pdfium';

/** The document as a person sees it: what fields and comments show belongs to its pages. */
export async function withDrawnFields(uploaded: Buffer): Promise<Buffer> {
  const { bytes, hasFields } = withDocument(uploaded, (source) => ({
    // Who may read a document, but not change it, still sees its pictures; this copy never leaves.
    bytes: source.isProtected ? source.save({ isProtected: false }) : uploaded,
    hasFields: Array.from({ length: source.pageCount }, (_, index) => index).some((index) =>
      source.page(index, hasAnnotations),
    ),
  }));
  return hasFields ? Buffer.from(await flatten(bytes)) : bytes;
}

const hasAnnotations = (page: PdfPage): boolean => lib.FPDFPage_GetAnnotCount(page.handle) > 0;
