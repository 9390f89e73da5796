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
import type { PDFContext, PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { SPOKEN } from './own-content';

const name = (text: string): PDFName => PDFName.of(text);
const PROPERTIES = ['Title', 'Subject', 'Author', 'Keywords'];
const COMMENTS = ['Contents', 'RC', 'Subj', 'TU'];
const LINKS_AND_FILES = ['URI', 'JS', 'F', 'UF', 'Desc'];
/** Where documents repeat their text: bookmarks, properties, comments, links, and what is read aloud. */
const TELLING = [...SPOKEN, ...[...PROPERTIES, ...COMMENTS, ...LINKS_AND_FILES].map(name)];
/** Records of the file, and files within it. */
const TEXT_STREAMS = ['Metadata', 'EmbeddedFile'].map(name);
/** Shorter ones stand in every other word. */
const MIN_LETTERS = 4;
const BLACK = '█';
/** Of the file, in either of its records: no text of the document. */
const DATE = /^(D:\d{4}[\dZ+'-]*|\d{4}-\d\d(-[\dTZ:.+-]*)?)$/;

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
  for (const dict of dictsOf(context)) {
    for (const key of dict === info ? dict.keys() : tellingKeys(dict)) {
      const value = dict.lookup(key);
      if (!(value instanceof PDFString) && !(value instanceof PDFHexString)) continue;
      const text = value.decodeText();
      if (cleaned(text) !== text) dict.set(key, PDFHexString.fromText(cleaned(text)));
    }
  }
  const records = new Set([catalog.get(name('Metadata'))]);
  for (const [ref, stream] of context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream)) continue;
    const type = stream.dict.lookup(name('Type'));
    if (records.has(ref) || TEXT_STREAMS.some((each) => each === type)) cleanStream(context, ref, stream, cleaned);
  }
}

/** What a comment shows on the page stays as it is, and fields keep their names. */
function tellingKeys(dict: PDFDict): PDFName[] {
  const kind = dict.get(name('Subtype'));
  if (kind === name('FreeText')) return [];
  const isField = kind === name('Widget') || dict.has(name('FT')) || dict.has(name('Kids'));
  return isField ? TELLING : [...TELLING, name('T')];
}

function cleanStream(context: PDFContext, ref: PDFRef, stream: PDFRawStream, cleaned: (text: string) => string): void {
  let bytes: Buffer;
  try {
    bytes = Buffer.from(decodePDFRawStream(stream).decode());
  } catch {
    // Packed as only pictures are.
    return;
  }
  const text = bytes.toString('utf8');
  // Pictures, archives and the like.
  if (!Buffer.from(text, 'utf8').equals(bytes)) return;
  const isMarkup = /^\s*</.test(text);
  const rest = isMarkup
    ? text.replace(/(>|=["'])([^<>"']+)/g, (_, start: string, part: string) => start + cleaned(part))
    : cleaned(text);
  if (rest === text) return;
  const dict = stream.dict.clone(context);
  for (const key of ['Filter', 'DecodeParms', 'Params']) dict.delete(name(key));
  context.assign(ref, PDFRawStream.of(dict, Buffer.from(rest, 'utf8')));
}

/** All of the file, those that stand within others included. */
function dictsOf(context: PDFContext): PDFDict[] {
  const found: PDFDict[] = [];
  const visit = (object: PDFObject): void => {
    if (object instanceof PDFRawStream) visit(object.dict);
    else if (object instanceof PDFArray) object.asArray().forEach(visit);
    else if (object instanceof PDFDict) {
      found.push(object);
      object.values().forEach(visit);
    }
  };
  for (const [, object] of context.enumerateIndirectObjects()) visit(object);
  return found;
}

const escaped = (text: string): string => text.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&');

/** Takes away what is read aloud in place of redacted content; `marks` are the numbers of that content by page. */
export function removeSpoken(document: PDFDocument, marks: ReadonlyMap<number, ReadonlySet<number>>): void {
  const pages = new Map([...marks].map(([index, numbers]) => [document.getPage(index).ref, numbers]));
  for (const element of dictsOf(document.context)) {
    if (!element.has(name('S')) || !holds(element, pages)) continue;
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
