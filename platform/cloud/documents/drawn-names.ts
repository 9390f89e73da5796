import { PDFArray, PDFContentStream, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFContext, PDFObject } from '@cantoo/pdf-lib';

/** What a page's content may draw with, by the operator that does so. */
const OPERATORS = { Tf: 'Font', Do: 'XObject', gs: 'ExtGState', scn: 'Pattern', SCN: 'Pattern' } as const;

export type DrawingKind = (typeof OPERATORS)[keyof typeof OPERATORS];
export const DRAWING_KINDS = [...new Set(Object.values(OPERATORS))];

/** A comment, the beginning of a text, a name, or anything else between two delimiters. */
const TOKEN = /%.*|\(|\/([^\s\0()<>[\]{}/%]*)|[^\s\0()<>[\]{}/%]+/g;
const NUMBER = /^[-+.\d]+$/;
/** Pixels may hold these letters too, but no readable text after them. */
const END_OF_PIXELS = /[\s\0]EI(?=\s(?:[\s -~]{12}|[\s -~]*$)|$)/g;

/** The names that the content of a page, form or letter draws with; texts and comments may hold the same signs. */
export function drawnNames(content: string): Record<DrawingKind, Set<string>> {
  const drawn = {
    Font: new Set<string>(),
    XObject: new Set<string>(),
    ExtGState: new Set<string>(),
    Pattern: new Set<string>(),
  };
  let name: string | undefined;
  TOKEN.lastIndex = 0;
  for (let token = TOKEN.exec(content); token; token = TOKEN.exec(content)) {
    const [sign, found] = token;
    if (found !== undefined) name = found;
    else if (sign === '(') TOKEN.lastIndex = endOfText(content, token.index);
    else if (!sign.startsWith('%') && !NUMBER.test(sign)) {
      if (name !== undefined && isOperator(sign)) drawn[OPERATORS[sign]].add(name);
      name = undefined;
      if (sign === 'ID') TOKEN.lastIndex = endOfPixels(content, TOKEN.lastIndex);
    }
  }
  return drawn;
}

interface InlinePicture {
  start: number;
  end: number;
  /** What it says of its size and colors. */
  entries: string;
  pixels: string;
}

/** The pictures that stand in the content itself. */
export function inlinePictures(content: string): InlinePicture[] {
  const found: InlinePicture[] = [];
  let start = -1;
  TOKEN.lastIndex = 0;
  for (let token = TOKEN.exec(content); token; token = TOKEN.exec(content)) {
    const { 0: sign, index } = token;
    const behind = TOKEN.lastIndex;
    if (sign === '(') TOKEN.lastIndex = endOfText(content, index);
    else if (sign === 'BI') start = index;
    else if (sign === 'ID' && start >= 0) {
      const end = endOfPixels(content, behind);
      found.push({
        ...{ start, end },
        entries: content.slice(start + sign.length, index),
        pixels: content.slice(behind + 1, end - sign.length - 1),
      });
      [TOKEN.lastIndex, start] = [end, -1];
    }
  }
  return found;
}

const isOperator = (sign: string): sign is keyof typeof OPERATORS => Object.hasOwn(OPERATORS, sign);

/** Brackets in a text come in pairs. */
export function endOfText(content: string, start: number): number {
  let depth = 0;
  for (let at = start; at < content.length; at += 1) {
    const sign = content[at];
    if (sign === '\\') at += 1;
    else if (sign === '(') depth += 1;
    else if (sign === ')' && (depth -= 1) === 0) return at + 1;
  }
  // A text without an end is damaged, and what follows is read as usual.
  return start + 1;
}

export function endOfPixels(content: string, start: number): number {
  END_OF_PIXELS.lastIndex = start;
  return END_OF_PIXELS.test(content) ? END_OF_PIXELS.lastIndex : start;
}

/** What a page, form or letter draws, in one piece; undefined when a part can't be read. */
export function contentOf(context: PDFContext, streams: readonly (PDFObject | undefined)[]): string | undefined {
  const parts = streams.flatMap((entry) => {
    const stream = context.lookup(entry);
    return stream instanceof PDFArray ? stream.asArray().map((part) => context.lookup(part)) : [stream];
  });
  try {
    return parts
      .map((part) => {
        // What was drawn just now isn't packed yet.
        if (part instanceof PDFContentStream) return part.getUnencodedContents();
        return part instanceof PDFRawStream ? decodePDFRawStream(part).decode() : [];
      })
      .map((part) => Buffer.from(part).toString('latin1'))
      .join('\n');
  } catch {
    return undefined;
  }
}
