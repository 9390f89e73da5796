import { PDFArray, PDFDict, PDFName, PDFNull, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { DRAWING_KINDS, contentOf, drawnNames } from '../drawn-names';

const name = (text: string): PDFName => PDFName.of(text);
/**
 * The keys by which a drawing leads to its parts. Programs keep anything under other keys, such as the text that a page
 * once had.
 */
const PARTS = new Set(
  [
    'Group DestOutputProfile',
    'DescendantFonts FontDescriptor FontFile FontFile2 FontFile3 CIDSet CIDToGIDMap Encoding UseCMap ToUnicode',
    'SMask Mask G DecodeParms JBIG2Globals',
    'CS ColorSpace Alternate Process Shading Function Functions',
    'Font BG BG2 UCR UCR2 TR TR2 TransferFunction SpotFunction',
  ].flatMap((keys) => keys.split(' ')),
);
/** The same where names follow that the document has chosen, and how many below each other. */
const NAMED_PARTS: ReadonlyMap<string, number> = new Map(Object.entries({ CharProcs: 1, Colorants: 1, HT: 1 }));
/** What a comment or field may look like. */
const LOOKS = { AP: 2, MK: 1, RO: 0 };
/** A font that was made for certain letters, which nobody can fill in a field with. */
const PARTIAL = /^[A-Z]{6}\+/;

/**
 * Takes away all that no page of the document shows any more, whoever still names it: it keeps what was blacked out. Even
 * fonts do, since many programs put into one only the letters that they need, one after the other.
 */
export function removeUndrawn(document: PDFDocument): void {
  const { context } = document;
  const drawn = drawnObjects(document);
  const isUndrawn = (entry: PDFObject): boolean => {
    const object = context.lookup(entry);
    return object !== undefined && canShow(object) && !drawn.has(object);
  };
  const clean = (object: PDFObject): void => {
    if (object instanceof PDFRawStream) clean(object.dict);
    else if (object instanceof PDFArray) {
      object.asArray().forEach((entry, index) => {
        if (isUndrawn(entry)) object.set(index, PDFNull);
        else if (!(entry instanceof PDFRef)) clean(entry);
      });
    } else if (object instanceof PDFDict) {
      for (const [key, entry] of object.entries()) {
        if (isUndrawn(entry)) object.delete(key);
        else if (!(entry instanceof PDFRef)) clean(entry);
      }
    }
  };
  const objects = context.enumerateIndirectObjects();
  const undrawn = objects.filter(([ref]) => isUndrawn(ref));
  for (const [, object] of objects) clean(object);
  for (const [ref] of undrawn) context.delete(ref);
}

function canShow(object: PDFObject): boolean {
  if (!(object instanceof PDFDict)) return object instanceof PDFRawStream;
  const type = object.get(name('Type'));
  // Parts of fonts call themselves fonts too.
  return type === name('Page') || (type === name('Font') && !object.has(name('CIDSystemInfo')));
}

interface Use {
  around?: PDFDict | undefined;
  levels?: number;
}

/** All that pages, comments and fields are drawn with, and the colors of the whole document. */
export function drawnObjects(document: PDFDocument): Set<PDFObject> {
  const { context, catalog } = document;
  const drawn = new Set<PDFObject>();
  const seen = new Map<PDFObject, Set<unknown>>();

  /** Marks what these streams draw with: only the resources that they name. */
  const read = (streams: readonly (PDFObject | undefined)[], resources: PDFDict): void => {
    const content = contentOf(context, streams);
    const names = content === undefined ? undefined : drawnNames(content);
    for (const kind of DRAWING_KINDS) {
      const known = dictIn(resources, kind);
      const chosen = names ? Array.from(names[kind], name) : known?.keys();
      for (const key of chosen ?? []) show(known?.get(key), { around: resources });
    }
    for (const kind of ['ColorSpace', 'Shading']) show(resources.get(name(kind)), { levels: 1 });
  };
  /** Marks an entry with its parts: a drawing may use the resources `around` it, and any key counts on so many `levels`. */
  const show = (entry: PDFObject | undefined, { around, levels = 0 }: Use = {}): void => {
    const object = context.lookup(entry);
    if (!object || seen.get(object)?.has(around)) return;
    seen.set(object, (seen.get(object) ?? new Set()).add(around));
    drawn.add(object);
    if (object instanceof PDFArray) for (const part of object.asArray()) show(part, { around, levels });
    const dict = object instanceof PDFRawStream ? object.dict : object;
    if (!(dict instanceof PDFDict)) return;
    const resources = dictIn(dict, 'Resources') ?? around;
    if (resources && dict !== object && dict.get(name('Subtype')) !== name('Image')) read([object], resources);
    for (const [key, part] of dict.entries()) {
      const below = levels > 0 && dict === object ? levels - 1 : NAMED_PARTS.get(key.decodeText());
      if (below !== undefined) show(part, { around: resources, levels: below });
      else if (PARTS.has(key.decodeText())) show(part);
    }
  };

  for (const { node } of document.getPages()) {
    const contents = node.Contents();
    const streams = contents instanceof PDFArray ? contents.asArray() : [contents];
    for (const part of [node, ...streams.map((stream) => context.lookup(stream))]) if (part) drawn.add(part);
    const resources = node.Resources();
    if (resources) read(streams, resources);
    show(node.get(name('Group')));
    for (const entry of node.Annots()?.asArray() ?? []) {
      const annotation = context.lookup(entry);
      if (!(annotation instanceof PDFDict)) continue;
      for (const [key, levels] of Object.entries(LOOKS)) show(annotation.get(name(key)), { levels });
    }
  }
  show(catalog.get(name('OutputIntents')));
  // Fields may need any font of the form when somebody fills them in.
  const form = catalog.lookup(name('AcroForm'));
  const fonts = form instanceof PDFDict ? dictIn(dictIn(form, 'DR'), 'Font') : undefined;
  for (const key of fonts?.keys() ?? []) {
    const font = fonts?.lookup(key);
    const baseFont = font instanceof PDFDict ? font.lookup(name('BaseFont')) : undefined;
    if (!(baseFont instanceof PDFName && PARTIAL.test(baseFont.decodeText()))) show(font);
  }
  return drawn;
}

function dictIn(dict: PDFDict | undefined, key: string): PDFDict | undefined {
  const value = dict?.lookup(name(key));
  return value instanceof PDFDict ? value : undefined;
}
