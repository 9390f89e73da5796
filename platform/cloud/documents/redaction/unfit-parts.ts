import { PDFDict, PDFHexString, PDFName, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { roughText } from '../conversion/text-encoding';
import { dictsOf } from './all-objects';
import { doom, isDoomed, isHidden } from './annotations';
import { drawnObjects } from './undrawn-objects';

const name = (text: string): PDFName => PDFName.of(text);
/** May stand in a stream where they are long: scripts, and what a field says. */
const LONG_TEXTS = ['JS', 'V', 'DV'].map(name);
/** Say once more, in markup or in a way of their own, what stands elsewhere; a comment does so too. */
const REPEATED = ['RV', 'PieceInfo', 'Metadata', 'AF'].map(name);
const REPEATED_COMMENT = name('RC');

/**
 * Leaves out what may say everything once more, and can't be read for certain: attached files, XFA, which is a second form
 * with the same values, signatures, which don't fit the changed document, and the looks of hidden fields, which readers
 * draw anew.
 */
export function removeUnfit(document: PDFDocument): void {
  const { catalog, context } = document;
  const dicts = dictsOf(context);
  for (const dict of dicts) {
    for (const key of LONG_TEXTS) {
      const text = dict.lookup(key);
      if (text instanceof PDFRawStream) dict.set(key, PDFHexString.fromText(readText(text)));
    }
    const value = dict.lookup(name('V'));
    if (value instanceof PDFDict && value.has(name('ByteRange'))) dict.delete(name('V'));
    if (isHidden(dict)) dict.delete(name('AP'));
    if (dict.has(name('EF'))) doom(dict);
    for (const key of REPEATED) dict.delete(key);
    if (dict.has(name('Rect'))) dict.delete(REPEATED_COMMENT);
  }
  const form = catalog.lookup(name('AcroForm'));
  if (form instanceof PDFDict) form.delete(name('XFA'));
  const names = catalog.lookup(name('Names'));
  if (names instanceof PDFDict) names.delete(name('EmbeddedFiles'));
  // Readers would show the list of attached files in place of the pages.
  catalog.delete(name('Collection'));
  for (const dict of dicts) {
    const file = dict.lookup(name('FS'));
    if (file instanceof PDFDict && isDoomed(file)) doom(dict);
  }
}

/** What streams say that no page draws. */
export function undrawnTexts(document: PDFDocument): string[] {
  const drawn = drawnObjects(document);
  const objects = document.context.enumerateIndirectObjects();
  return objects.flatMap(([, object]) =>
    object instanceof PDFRawStream && !drawn.has(object) ? readText(object) : [],
  );
}

/** Nothing where it isn't text. */
function readText(stream: PDFRawStream): string {
  try {
    const text = roughText(decodePDFRawStream(stream).decode());
    return /[^\P{Cc}\s]/u.test(text) ? '' : text;
  } catch {
    // It is packed in a way that only pictures use.
    return '';
  }
}
