import { PDFDict, PDFHexString, PDFName, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { roughText } from '../conversion/text-encoding';
import { dictsOf } from './all-objects';
import { doom, isHidden } from './annotations';
import { drawnObjects } from './undrawn-objects';

const name = (text: string): PDFName => PDFName.of(text);
/** May stand in a stream where they are long: scripts, and what a field says. */
const LONG_TEXTS = ['JS', 'V', 'DV'].map(name);
/**
 * Attached files and their list, which readers would show in place of the pages, and what says once more, in markup or in
 * a way of its own, what stands elsewhere; a comment does so too.
 */
const UNFIT = ['EmbeddedFiles', 'AF', 'Collection', 'XFA', 'RV', 'PieceInfo', 'Metadata'].map(name);
const UNFIT_IN_COMMENT = name('RC');

/**
 * Leaves out what may say everything once more, and can't be read for certain: attached files, XFA, which is a second form
 * with the same values, signatures, which don't fit the changed document, and the looks of hidden fields, which readers
 * draw anew.
 */
export function removeUnfit({ context }: PDFDocument): void {
  for (const dict of dictsOf(context)) {
    for (const key of LONG_TEXTS) {
      const text = dict.lookup(key);
      if (text instanceof PDFRawStream) dict.set(key, PDFHexString.fromText(readText(text)));
    }
    const value = dict.lookup(name('V'));
    if (value instanceof PDFDict && value.has(name('ByteRange'))) dict.delete(name('V'));
    if (isHidden(dict)) dict.delete(name('AP'));
    const holders = [dict, dict.lookup(name('FS'))];
    if (holders.some((holder) => holder instanceof PDFDict && holder.has(name('EF')))) doom(dict);
    for (const key of UNFIT) dict.delete(key);
    if (dict.has(name('Rect'))) dict.delete(UNFIT_IN_COMMENT);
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
