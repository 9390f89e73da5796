/*
 * Walks each indirect object down through streams, arrays and dictionaries and collects the
 * dictionaries on the way.
 */
import { PDFArray, PDFDict, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFContext, PDFObject } from '@cantoo/pdf-lib';

/** All dictionaries of the file, those that stand within others included. */
export function dictsOf(context: PDFContext): PDFDict[] {
  const found: PDFDict[] = [];
  const visit = (object: PDFObject): void => {
    if (object instanceof PDFRawStream) visit(object.dict);
    else if (object instanceof PDFArray) object.asArray().forEach(visit);
    else if (object instanceof PDFDict) {
      found.push(object);
      // References match no branch, so the walk ends at them: circles can't trap it.
      object.values().forEach(visit);
    }
  };
  for (const [, object] of context.enumerateIndirectObjects()) visit(object);
  return found;
}
