import { isUtf8 } from 'node:buffer';
import { PDFArray, PDFDict, PDFHexString, PDFName, PDFRawStream, PDFString, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { roughText } from '../conversion/text-encoding';
import { sayingOf } from '../forms/field-values';
import { contentOf } from '../drawn-names';
import { drawnStreams } from './drawn-streams';
import { BLACK } from './hidden-words';
import { orderNames } from './name-trees';

const name = (text: string): PDFName => PDFName.of(text);
/** How files begin that look like text, but whose words can't be searched. */
const PACKED = /^\s*(%PDF|%!PS|\{\\rtf|MIME-Version:)/;
/** Mails, pictures of pages and the like within a text, as letters that nobody can search. */
const ENCODED = /[a-z\d+/]{60}(?:[a-z\d+/=\r\n]|&#x?\w+;){60,}/gi;
/** A date in the document's properties, which isn't part of its text. */
const DATE = /^(D:\d{4}[\dZ+'-]*|\d{4}-\d\d(-[\dTZ:.+-]*)?)$/;
/** Says in which font a field is drawn. */
const FONT = name('DA');
/** What may be said by a name in place of a text: where a link leads, and what was ticked. */
const SAYINGS = ['D', 'Dest', 'AS', 'V', 'DV'].map(name);
/** The looks of a field, each by the name of what it says if it is ticked. */
const LOOKS = ['N', 'R', 'D'].map(name);
const UNTICKED = name('Off');
/** Begins the list of a picture's colors, which are written like a text. */
const PALETTE = name('Indexed');
const UTF8_MARK = Buffer.from('\uFEFF');

const WRITTEN = /\((?:\\[^]|[^\\()])*\)|<[\da-f\s]*>/gi;
/** A list, which may hold others. */
const listOf = (parts: string): string => `<<(?:${parts}|[^()<>])*>>`;
/** What a page's code says beside what it draws: a list, and the operator that begins the part that it belongs to. */
const MARKED = new RegExp(
  `${listOf(`${listOf(WRITTEN.source)}|${WRITTEN.source}`)}(?=\\s*(?:BDC|DP)\\b)`,
  WRITTEN.flags,
);

/**
 * Hands every text of the file to `change`, wherever it stands, and writes what that answers: properties, comments,
 * fields, links, records, scripts, attached files. Only what pages draw isn't among them.
 */
export function changeTexts(document: PDFDocument, change: (text: string) => string): void {
  const { catalog, context } = document;
  const drawn = drawnStreams(document);
  const changed = distinct(change);

  const renamed = (key: PDFName): PDFName => {
    const text = sayingOf(key);
    const rest = key === UNTICKED ? text : changed(text);
    return rest === text ? key : name(Buffer.from(rest).toString('latin1'));
  };
  const renameEntries = (dict: PDFObject | undefined): void => {
    for (const [key, value] of dict instanceof PDFDict ? dict.entries() : []) {
      const rest = renamed(key);
      if (!(dict instanceof PDFDict) || rest === key) continue;
      dict.delete(key);
      dict.set(rest, value);
    }
  };

  /** What has to replace an entry, if anything does. */
  const replacement = (entry: PDFObject): PDFObject | undefined => {
    if (entry instanceof PDFString || entry instanceof PDFHexString) {
      const text = textOf(entry);
      const rest = DATE.test(text) ? text : changed(text);
      return rest === text ? undefined : PDFHexString.fromText(rest);
    }
    visit(entry);
    return undefined;
  };
  const visit = (object: PDFObject): void => {
    if (object instanceof PDFRawStream) visit(object.dict);
    else if (object instanceof PDFArray && object.asArray()[0] !== PALETTE) {
      object.asArray().forEach((entry, index) => {
        const rest = replacement(entry);
        if (rest) object.set(index, rest);
      });
    } else if (object instanceof PDFDict && !object.has(name('Registry'))) {
      for (const [key, entry] of object.entries()) {
        const isSaying = entry instanceof PDFName && SAYINGS.includes(key);
        const rest = isSaying ? renamed(entry) : key === FONT ? undefined : replacement(entry);
        if (rest && rest !== entry) object.set(key, rest);
      }
      const looks = object.lookup(name('AP'));
      if (looks instanceof PDFDict) for (const key of LOOKS) renameEntries(looks.lookup(key));
    }
  };
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    const rest = replacement(object);
    if (rest) context.assign(ref, rest);
    if (!(object instanceof PDFRawStream)) continue;
    const stream = drawn.has(object) ? withMarks(object, change) : withText(object, change);
    if (stream) context.assign(ref, stream);
  }

  // Older documents name their places in another way.
  renameEntries(catalog.lookup(name('Dests')));
  orderNames(document);
}

/** Fields, places and parts of the document are known by texts: equal ones stay equal, and different ones different. */
function distinct(change: (text: string) => string): (text: string) => string {
  const known = new Map<string, string>();
  const taken = new Set<string>();
  return (text) => {
    let rest = known.get(text) ?? change(text);
    if (!known.has(text) && rest !== text) while (taken.has(rest)) rest += BLACK;
    taken.add(rest);
    known.set(text, rest);
    return rest;
  };
}

/** Some programs write UTF-8, which the package takes for another encoding. */
function textOf(value: PDFString | PDFHexString): string {
  const bytes = Buffer.from(value.asBytes());
  return bytes.subarray(0, 3).equals(UTF8_MARK) ? bytes.toString('utf8', 3) : value.decodeText();
}

/** Undefined where the stream can't be read, or holds no text. */
export function readText(stream: PDFRawStream): { content: string; bytes: Uint8Array } | undefined {
  try {
    const bytes = decodePDFRawStream(stream).decode();
    const content = roughText(bytes);
    return /[^\P{Cc}\s]/u.test(content) || PACKED.test(content) ? undefined : { content, bytes };
  } catch {
    // It is packed in a way that only pictures use.
    return undefined;
  }
}

function withText(stream: PDFRawStream, change: (text: string) => string): PDFRawStream | undefined {
  const text = readText(stream);
  const rest = text && change(text.content.replace(ENCODED, ''));
  if (!rest || rest === text.content) return undefined;
  return unpacked(stream, Buffer.from(isUtf8(text.bytes) ? rest : `\uFEFF${inUtf8(rest)}`));
}

const inUtf8 = (text: string): string => text.replace(/^(<\?xml[^>]+encoding\s*=\s*["'])[\w-]+/i, '$1UTF-8');

function withMarks(stream: PDFRawStream, change: (text: string) => string): PDFRawStream | undefined {
  if (stream.dict.get(name('Subtype')) === name('Image')) return undefined;
  const content = contentOf(stream.dict.context, [stream]);
  const rest = content?.replace(MARKED, (list) =>
    list.replace(WRITTEN, (written) => {
      const text = textOf(
        written.startsWith('(') ? PDFString.of(written.slice(1, -1)) : PDFHexString.of(written.slice(1, -1)),
      );
      const said = change(text);
      return said === text ? written : String(PDFHexString.fromText(said));
    }),
  );
  return rest === undefined || rest === content ? undefined : unpacked(stream, Buffer.from(rest, 'latin1'));
}

function unpacked({ dict }: PDFRawStream, content: Buffer): PDFRawStream {
  const own = dict.clone(dict.context);
  for (const key of ['Filter', 'DecodeParms', 'Params']) own.delete(name(key));
  return PDFRawStream.of(own, content);
}
