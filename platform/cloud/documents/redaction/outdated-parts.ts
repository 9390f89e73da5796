import { PDFDict, PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { dictsOf } from './all-objects';
import { isHidden } from './annotations';

const name = (text: string): PDFName => PDFName.of(text);

/**
 * Takes away what no longer fits a changed document: signatures, XFA, which is a second form with the same values, and
 * the looks of hidden fields and comments, which readers draw anew.
 */
export function removeOutdated({ catalog, context }: PDFDocument): void {
  const form = catalog.lookup(name('AcroForm'));
  if (form instanceof PDFDict) form.delete(name('XFA'));
  for (const dict of dictsOf(context)) {
    const value = dict.lookup(name('V'));
    if (value instanceof PDFDict && value.has(name('ByteRange'))) dict.delete(name('V'));
    if (isHidden(dict)) dict.delete(name('AP'));
  }
}
