import { PDFArray, PDFDict, PDFHexString, PDFName, PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { sayingOf } from '../forms/field-values';
import { contentOf } from '../drawn-names';
import { BLACK } from './hidden-words';
import { orderNames } from './name-trees';

const name = (text: string): PDFName => PDFName.of(text);
/** Say when something was made or changed, which is no text. */
const DATES = ['CreationDate', 'ModDate', 'M'].map(name);
const DATE = /^(D:)?\d{4}[\dTZ:.'+-]*$/;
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
 * fields, links, records, scripts. Only what pages draw isn't among them.
 */
export function changeTexts(document: PDFDocument, change: (text: string) => string): void {
  const { catalog, context } = document;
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
      const rest = changed(text);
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
        const isText = key !== FONT && !(DATES.includes(key) && DATE.test(textOf(entry)));
        const rest = isSaying ? renamed(entry) : isText ? replacement(entry) : undefined;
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
    const stream = withMarks(object, change);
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
function textOf(value: PDFObject): string {
  if (!(value instanceof PDFString || value instanceof PDFHexString)) return '';
  const bytes = Buffer.from(value.asBytes());
  return bytes.subarray(0, 3).equals(UTF8_MARK) ? bytes.toString('utf8', 3) : value.decodeText();
}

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
  if (rest === undefined || rest === content) return undefined;
  const dict = stream.dict.clone(stream.dict.context);
  for (const key of ['Filter', 'DecodeParms']) dict.delete(name(key));
  return PDFRawStream.of(dict, Buffer.from(rest, 'latin1'));
}
