import {
  PDFArray,
  PDFDict,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFRawStream,
  PDFString,
  decodePDFRawStream,
} from '@cantoo/pdf-lib';
import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { SPOKEN } from './own-content';

const name = (text: string): PDFName => PDFName.of(text);
/** Where documents repeat their text: bookmarks, properties, and what is read aloud. */
const TELLING = [...SPOKEN, ...['Title', 'Subject', 'Author', 'Keywords'].map(name)];
/** Shorter ones stand in every other word. */
const MIN_LETTERS = 4;
const BLACK = '█';
/** Of the file, in either of its records: no text of the document. */
const DATE = /^(D:\d{4}|\d{4}-\d\d(-|$))/;

/** Blacks out the removed text where the document says it again beside its pages. */
export function removeRepeats(document: PDFDocument, phrases: readonly string[]): void {
  const { catalog, context } = document;
  const patterns = phrases
    .filter((phrase) => phrase.replace(/\s/g, '').length >= MIN_LETTERS)
    .map((phrase) => new RegExp(phrase.split(/\s+/).map(escaped).join('\\s+'), 'giu'));
  if (patterns.length === 0) return;
  const cleaned = (text: string): string => {
    if (DATE.test(text)) return text;
    // A bookmark may be a part of a longer line.
    if (text.trim().length >= MIN_LETTERS && phrases.some((phrase) => phrase.includes(text.trim()))) return BLACK;
    return patterns.reduce((rest, pattern) => rest.replace(pattern, BLACK), text);
  };

  const info = context.lookup(context.trailerInfo.Info);
  for (const [, object] of context.enumerateIndirectObjects()) {
    if (!(object instanceof PDFDict)) continue;
    const keys = object === info ? object.keys() : TELLING;
    for (const key of keys) {
      const value = object.lookup(key);
      if (!(value instanceof PDFString) && !(value instanceof PDFHexString)) continue;
      const text = value.decodeText();
      if (cleaned(text) !== text) object.set(key, PDFHexString.fromText(cleaned(text)));
    }
  }
  const metadata = catalog.lookup(name('Metadata'));
  if (!(metadata instanceof PDFRawStream)) return;
  const packet = Buffer.from(decodePDFRawStream(metadata).decode()).toString('utf8');
  const rest = packet.replace(/(>|=["'])([^<>"']+)/g, (_, start: string, text: string) => start + cleaned(text));
  if (rest === packet) return;
  const stream = context.stream(Buffer.from(rest, 'utf8'), { Type: 'Metadata', Subtype: 'XML' });
  catalog.set(name('Metadata'), context.register(stream));
}

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&');

/** Takes away what is read aloud in place of redacted content; `marks` are the numbers of that content by page. */
export function removeSpoken(document: PDFDocument, marks: ReadonlyMap<number, ReadonlySet<number>>): void {
  const pages = new Map([...marks].map(([index, numbers]) => [document.getPage(index).ref, numbers]));
  for (const [, element] of document.context.enumerateIndirectObjects()) {
    if (!(element instanceof PDFDict) || !element.has(name('S')) || !holds(element, pages)) continue;
    // What stands around it may say the whole.
    const seen = new Set<PDFDict>();
    for (
      let around: unknown = element;
      around instanceof PDFDict && !seen.has(around);
      around = around.lookup(name('P'))
    ) {
      seen.add(around);
      for (const key of SPOKEN) around.delete(key);
    }
  }
}

function holds(element: PDFDict, pages: ReadonlyMap<PDFRef, ReadonlySet<number>>): boolean {
  const page = element.get(name('Pg'));
  const children = element.lookup(name('K'));
  const list =
    children instanceof PDFArray ? Array.from({ length: children.size() }, (_, at) => children.lookup(at)) : [children];
  return list.some((child) => {
    const isReference = child instanceof PDFDict;
    // Of an annotation that was taken out.
    if (isReference && child.has(name('Obj')) && !child.lookup(name('Obj'))) return true;
    const number = isReference ? child.lookup(name('MCID')) : child;
    const place = (isReference && child.get(name('Pg'))) || page;
    return number instanceof PDFNumber && (pages.get(place as PDFRef)?.has(number.asNumber()) ?? false);
  });
}
