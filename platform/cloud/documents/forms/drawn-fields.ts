import { flatten } from '../pdf-operations';
import { lib, withDocument } from '../pdfium';

/** The document as a person sees it: what fields and comments show belongs to its pages. */
export async function withDrawnFields(uploaded: Buffer): Promise<Buffer> {
  const { bytes, counts } = withDocument(uploaded, (source) => ({
    // Who may read a document, but not change it, still sees its pictures; this copy never leaves.
    bytes: source.isProtected ? source.save({ isProtected: false }) : uploaded,
    counts: Array.from({ length: source.pageCount }, (_, page) => lib.EPDFPage_GetAnnotCountRaw(source.handle, page)),
  }));
  return counts.some((count) => count > 0) ? Buffer.from(await flatten(bytes)) : bytes;
}
