import { PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { dictsOf } from './all-objects';
import { doom, isDoomed, isHidden } from './annotations';
import { drawnStreams } from './drawn-streams';
import { readText } from './file-texts';

const name = (text: string): PDFName => PDFName.of(text);

/** Where streams say something that is neither drawn nor meant for one program alone. */
const SAYINGS = ['Metadata', 'JS', 'V', 'DV', 'RV', 'RC'].map(name);

/**
 * Takes away what may say everything once more: all that no page draws and no search can read, what programs keep for
 * themselves, such as the text that a page once had, XFA, which is a second form with the same values, signatures, which
 * don't fit the changed document, and the looks of hidden fields, which readers draw anew.
 */
export function removeUnfit(document: PDFDocument): void {
  const { catalog, context } = document;
  const dicts = dictsOf(context);
  for (const dict of dicts) dict.delete(name('PieceInfo'));
  const drawn = drawnStreams(document);
  const said = new Set(dicts.flatMap(sayingsOf));
  for (const [ref, stream] of context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || drawn.has(stream)) continue;
    if (!said.has(stream) || !readText(stream)) context.delete(ref);
  }
  const form = catalog.lookup(name('AcroForm'));
  if (form instanceof PDFDict) form.delete(name('XFA'));
  for (const dict of dicts) {
    const value = dict.lookup(name('V'));
    const contents = dict.lookup(name('EF'));
    if (value instanceof PDFDict && value.has(name('ByteRange'))) dict.delete(name('V'));
    if (isHidden(dict)) dict.delete(name('AP'));
    // An attached file that has lost its content.
    if (contents instanceof PDFDict && !contents.keys().every((key) => contents.lookup(key))) doom(dict);
  }
  for (const dict of dicts) {
    const file = dict.lookup(name('FS'));
    if (file instanceof PDFDict && isDoomed(file)) doom(dict);
  }
}

function sayingsOf(dict: PDFDict): (PDFObject | undefined)[] {
  const files = dict.lookup(name('EF'));
  return [
    ...SAYINGS.map((key) => dict.lookup(key)),
    ...(files instanceof PDFDict ? files.keys().map((key) => files.lookup(key)) : []),
  ];
}
