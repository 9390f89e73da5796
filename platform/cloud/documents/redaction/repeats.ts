import { PDFArray, PDFDict, PDFHexString, PDFName, PDFNumber, PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { parentOf } from './annotations';
import { orderNames } from './name-trees';
import { cleanerOf } from './phrases';
import type { Cleaner } from './phrases';
import { cleanTextStreams } from './text-streams';

const name = (text: string): PDFName => PDFName.of(text);
/** Flags of an annotation that nobody sees. */
const HIDDEN = 0x02 | 0x20;
/** What fields and written notes show on a page stays there, as the page's own text does. */
const SHOWN = ['V', 'RV', 'MK'].map(name);
const SHOWN_NOTE = [...SHOWN, ...['Contents', 'RC'].map(name)];
/** Says in which font a field is drawn. */
const FONT = name('DA');
const PLACES = ['D', 'Dest'].map(name);
/** Fields, places and parts of the document are identified by these entries, so different ones must stay different. */
const NAMES = [...PLACES, ...['T', 'ID'].map(name)];

/** Blacks out the removed text wherever the document says it again beside its pages. */
export function removeRepeats(document: PDFDocument, phrases: readonly string[]): void {
  const cleaned = cleanerOf(phrases);
  if (cleaned) {
    cleanTexts(document, cleaned);
    cleanTextStreams(document, cleaned);
  }
  orderNames(document);
}

function cleanTexts(document: PDFDocument, cleaned: Cleaner): void {
  const { catalog, context } = document;
  const shown = shownTexts(document);
  const renamed = renamer(cleaned);

  /** Answers the text that has to replace an entry, or undefined if it can stay. */
  const clean = (entry: PDFObject, isName: boolean): PDFObject | undefined => {
    const value = context.lookup(entry);
    if (!(value instanceof PDFString) && !(value instanceof PDFHexString)) {
      // Only what stands right here is visited: objects with a number of their own get their turn anyway.
      if (value && value === entry) visit(value);
      return undefined;
    }
    const text = textOf(value);
    const rest = isName ? renamed(text) : cleaned(text);
    return rest === text ? undefined : PDFHexString.fromText(rest);
  };
  const visit = (object: PDFObject): void => {
    if (object instanceof PDFRawStream) visit(object.dict);
    else if (object instanceof PDFArray) {
      object.asArray().forEach((entry, index) => {
        const rest = clean(entry, true);
        if (rest) object.set(index, rest);
      });
    } else if (object instanceof PDFDict) {
      // The names of a font's letters, without which they can't be drawn.
      if (object.has(name('Registry'))) return;
      const kept = [FONT, ...(shown.get(object) ?? [])];
      for (const [key, entry] of object.entries()) {
        if (kept.includes(key)) continue;
        const isPlace = entry instanceof PDFName && PLACES.includes(key);
        const rest = isPlace ? name(renamed(entry.decodeText())) : clean(entry, NAMES.includes(key));
        if (!rest) continue;
        object.set(key, rest);
        // A hidden annotation may show the text in its look; readers draw it anew when a script reveals it.
        if (!shown.has(object)) object.delete(name('AP'));
      }
    }
  };
  for (const [, object] of context.enumerateIndirectObjects()) visit(object);

  // Older documents name their places in another way.
  const places = catalog.lookup(name('Dests'));
  for (const [key, place] of places instanceof PDFDict ? places.entries() : []) {
    if (!(places instanceof PDFDict)) continue;
    places.delete(key);
    places.set(name(renamed(key.decodeText())), place);
  }
}

/** Gives equal texts equal names, and different ones different names. */
function renamer(cleaned: Cleaner): (text: string) => string {
  const names = new Map<string, string>();
  const taken = new Set<string>();
  return (text) => {
    const known = names.get(text);
    if (known !== undefined) return known;
    const rest = cleaned(text, true);
    if (rest === text) return text;
    let unique = rest;
    for (let count = 2; taken.has(unique); count += 1) unique = `${rest} ${count}`;
    taken.add(unique);
    names.set(text, unique);
    return unique;
  };
}

/** Some programs write UTF-8, which the package takes for another encoding. */
function textOf(value: PDFString | PDFHexString): string {
  const bytes = Buffer.from(value.asBytes());
  return bytes.subarray(0, 3).equals(UTF8_MARK) ? bytes.toString('utf8', 3) : value.decodeText();
}

const UTF8_MARK = Buffer.from('\uFEFF');

/** What stays of an annotation that a page shows, and of the fields that it belongs to. */
function shownTexts(document: PDFDocument): Map<PDFDict, PDFName[]> {
  const shown = new Map<PDFDict, PDFName[]>();
  for (const { node } of document.getPages()) {
    for (const entry of node.Annots()?.asArray() ?? []) {
      const annotation = document.context.lookup(entry);
      if (!(annotation instanceof PDFDict)) continue;
      const flags = annotation.lookup(name('F'));
      if (flags instanceof PDFNumber && (flags.asNumber() & HIDDEN) !== 0) continue;
      const keys = annotation.get(name('Subtype')) === name('FreeText') ? SHOWN_NOTE : SHOWN;
      for (let dict: PDFDict | undefined = annotation; dict && !shown.has(dict); dict = parentOf(dict)) {
        shown.set(dict, keys);
      }
    }
  }
  return shown;
}
