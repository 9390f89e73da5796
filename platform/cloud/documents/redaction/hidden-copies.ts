import { PDFDict, PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { dictsOf } from './all-objects';

const name = (text: string): PDFName => PDFName.of(text);
/** Records of the web pages that a document was made from, and of what proves its signatures. */
const RECORDS = ['SpiderInfo', 'Perms', 'DSS'].map(name);
/** Pages that only scripts show, and others that no longer belong to the document. */
const PAGES = ['Templates', 'Pages', 'IDS', 'URLS'].map(name);

/** Takes away what may hold the pages' text once more, where nobody reads or changes it. */
export function removeHiddenCopies({ catalog, context }: PDFDocument): void {
  for (const key of RECORDS) catalog.delete(key);
  const names = catalog.lookup(name('Names'));
  if (names instanceof PDFDict) for (const key of PAGES) names.delete(key);
  // XFA, a second form of the same fields, holds all their values once more.
  const form = catalog.lookup(name('AcroForm'));
  if (form instanceof PDFDict) form.delete(name('XFA'));
  for (const dict of dictsOf(context)) {
    dict.delete(name('PieceInfo'));
    // A signature doesn't fit the changed document, and its certificate names a person.
    const value = dict.lookup(name('V'));
    if (value instanceof PDFDict && value.has(name('ByteRange'))) dict.delete(name('V'));
  }
}
