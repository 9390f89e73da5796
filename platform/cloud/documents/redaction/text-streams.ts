import { isUtf8 } from 'node:buffer';
import { PDFArray, PDFDict, PDFName, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { decodeText } from '../conversion/text-encoding';
import { dictsOf } from './all-objects';
import { doom, isDoomed } from './annotations';
import type { Cleaner } from './phrases';

const name = (text: string): PDFName => PDFName.of(text);
/** How files begin that look like text, but whose words can't be searched. */
const PACKED = /^\s*(%PDF|%!PS|\{\\rtf|MIME-Version:)/;
/** The beginning of an element or attribute, which is no text of the document; else text. */
const MARKUP = /(<[/?]?[\w:.-]+|\s[\w:.-]+=["'])|[^<>"]+/g;
const ENTITY = /&(?:#x([\da-f]+)|#(\d+)|(amp|lt|gt|quot|apos));/gi;
const SIGNS: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

interface Text {
  content: string;
  isUtf8: boolean;
}

/** Attached files that can't be searched may say everything once more: they leave the document. */
export function markUnreadableFiles({ context }: PDFDocument): void {
  const dicts = dictsOf(context);
  for (const dict of dicts) {
    const contents = dict.lookup(name('EF'));
    if (contents instanceof PDFDict && !contents.keys().every((key) => readText(contents.lookup(key)))) doom(dict);
  }
  for (const dict of dicts) {
    const file = dict.lookup(name('FS'));
    if (file instanceof PDFDict && isDoomed(file)) doom(dict);
  }
}

function readText(stream: PDFObject | undefined): Text | undefined {
  if (!(stream instanceof PDFRawStream)) return undefined;
  try {
    const bytes = decodePDFRawStream(stream).decode();
    const content = decodeText(bytes);
    const isBinary = /[^\P{Cc}\s]/u.test(content) || PACKED.test(content);
    return isBinary ? undefined : { content, isUtf8: isUtf8(bytes) };
  } catch {
    // The stream is packed in a way that only pictures use.
    return undefined;
  }
}

/** Blacks out the removed text in records, scripts and attached files. */
export function cleanTextStreams(document: PDFDocument, cleaned: Cleaner): void {
  const { context } = document;
  const drawn = drawnStreams(document);
  for (const [ref, stream] of context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream) || drawn.has(stream)) continue;
    const text = readText(stream);
    if (!text) continue;
    const { content } = text;
    const rest = /^\s*</.test(content) ? cleanMarkup(content, cleaned) : cleaned(content);
    if (rest === content) continue;
    const dict = stream.dict.clone(context);
    for (const key of ['Filter', 'DecodeParms', 'Params']) dict.delete(name(key));
    context.assign(ref, PDFRawStream.of(dict, Buffer.from(text.isUtf8 ? rest : `\uFEFF${inUtf8(rest)}`, 'utf8')));
  }
}

const inUtf8 = (text: string): string => text.replace(/^(<\?xml[^>]+encoding\s*=\s*["'])[\w-]+/i, '$1UTF-8');

const cleanMarkup = (text: string, cleaned: Cleaner): string =>
  text.replace(MARKUP, (part: string, markup?: string) => {
    if (markup) return part;
    const said = part.replace(ENTITY, (_, hex?: string, decimal?: string, sign?: string) => {
      const code = hex ? parseInt(hex, 16) : Number(decimal);
      return SIGNS[sign?.toLowerCase() ?? ''] ?? (code <= 0x10ffff ? String.fromCodePoint(code) : '');
    });
    const rest = cleaned(said);
    return rest === said ? part : rest.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  });

/** What pages and comments draw with: their text stays wherever no box lies. */
function drawnStreams(document: PDFDocument): Set<PDFObject> {
  const seen = new Set<PDFObject>();
  const waiting: (PDFObject | undefined)[] = document.getPages().flatMap(({ node }) => [
    node.get(name('Contents')),
    node.Resources(),
    // Only the looks of annotations are drawn, not their other texts.
    ...(node.Annots()?.asArray() ?? []).map((entry) => {
      const annotation = document.context.lookup(entry);
      return annotation instanceof PDFDict ? annotation.get(name('AP')) : undefined;
    }),
  ]);
  const form = document.catalog.lookup(name('AcroForm'));
  if (form instanceof PDFDict) waiting.push(form.get(name('DR')));
  while (waiting.length > 0) {
    const object = document.context.lookup(waiting.pop());
    if (!object || seen.has(object)) continue;
    seen.add(object);
    const dict = object instanceof PDFRawStream ? object.dict : object;
    if (dict instanceof PDFArray) for (const entry of dict.asArray()) waiting.push(entry);
    if (dict instanceof PDFDict)
      for (const [key, value] of dict.entries()) if (key !== name('Metadata')) waiting.push(value);
  }
  return seen;
}
