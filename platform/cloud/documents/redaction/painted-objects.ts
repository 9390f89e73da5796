import { PDFArray, PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { dictsOf } from './all-objects';

const name = (text: string): PDFName => PDFName.of(text);
const MASKS: readonly unknown[] = ['Alpha', 'Luminosity'].map(name);

/** All that patterns, masks, drawn letters and comments are made of: it may be seen, but no page lists it as its own. */
export function paintedObjects({ context }: PDFDocument): Set<PDFObject> {
  const isPaint = (dict: PDFDict): boolean =>
    dict.has(name('PatternType')) || dict.get(name('Subtype')) === name('Type3') || MASKS.includes(dict.get(name('S')));
  const found = new Set<PDFObject>(
    dictsOf(context).flatMap((dict) => (isPaint(dict) ? dict : (dict.lookup(name('AP')) ?? []))),
  );
  // A set also goes through what is added meanwhile.
  for (const object of found) {
    const dict = object instanceof PDFRawStream ? object.dict : object;
    const entries = dict instanceof PDFDict ? dict.values() : dict instanceof PDFArray ? dict.asArray() : [];
    for (const entry of entries) {
      const part = context.lookup(entry);
      if (part) found.add(part);
    }
  }
  return found;
}
