import { PDFArray, PDFDict, PDFName, PDFNull, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { DRAWING_KINDS, contentOf, drawnNames } from '../drawn-names';

const name = (text: string): PDFName => PDFName.of(text);
/** What a comment or field may look like. */
const LOOKS = ['AP', 'MK', 'RO'].map(name);
/** A font that was made for certain letters, which nobody can fill in a field with. */
const PARTIAL = /^[A-Z]{6}\+/;

/**
 * Takes away all pictures, forms, patterns, fonts and pages that no page of the document shows any more, whoever still
 * names them: they keep what was blacked out. Even fonts do, since many programs put into one only the letters that they
 * need, one after the other.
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
  if (object instanceof PDFRawStream) {
    const { dict } = object;
    return (
      [name('Image'), name('Form')].includes(dict.get(name('Subtype')) as PDFName) || dict.has(name('PatternType'))
    );
  }
  if (!(object instanceof PDFDict)) return false;
  const type = object.get(name('Type'));
  // Parts of fonts call themselves fonts too.
  return type === name('Page') || (type === name('Font') && !object.has(name('CIDSystemInfo')));
}

function drawnObjects(document: PDFDocument): Set<PDFObject> {
  const { context, catalog } = document;
  const drawn = new Set<PDFObject>();
  const seen = new Map<PDFObject, Set<unknown>>();

  const read = (streams: readonly (PDFObject | undefined)[], resources: PDFDict | undefined): void => {
    const content = contentOf(context, streams);
    const names = content === undefined ? undefined : drawnNames(content);
    for (const kind of DRAWING_KINDS) {
      const known = dictIn(resources, kind);
      const chosen = names ? Array.from(names[kind], name) : known?.keys();
      for (const key of chosen ?? []) show(known?.get(key), resources);
    }
  };
  /** Marks all that is drawn in an entry, which may use the resources `around` it. */
  const show = (entry: PDFObject | undefined, around: PDFDict | undefined): void => {
    const object = context.lookup(entry);
    if (!object || seen.get(object)?.has(around)) return;
    seen.set(object, (seen.get(object) ?? new Set()).add(around));
    if (canShow(object)) drawn.add(object);
    if (object instanceof PDFRawStream) {
      if (object.dict.get(name('Subtype')) !== name('Image'))
        read([object], dictIn(object.dict, 'Resources') ?? around);
      // The masks of a picture are drawn with it, its alternate versions aren't.
      for (const key of ['SMask', 'Mask']) show(object.dict.get(name(key)), around);
    } else if (object instanceof PDFArray) {
      for (const part of object.asArray()) show(part, around);
    } else if (object instanceof PDFDict) {
      const resources = dictIn(object, 'Resources') ?? around;
      for (const [key, part] of object.entries()) if (key !== name('Resources')) show(part, resources);
    }
  };

  for (const { node } of document.getPages()) {
    drawn.add(node);
    const contents = node.Contents();
    read(contents instanceof PDFArray ? contents.asArray() : [contents], node.Resources());
    for (const entry of node.Annots()?.asArray() ?? []) {
      const annotation = context.lookup(entry);
      if (annotation instanceof PDFDict) for (const key of LOOKS) show(annotation.get(key), undefined);
    }
  }
  // Fields may need any font of the form when somebody fills them in.
  const form = catalog.lookup(name('AcroForm'));
  const fonts = form instanceof PDFDict ? dictIn(dictIn(form, 'DR'), 'Font') : undefined;
  for (const key of fonts?.keys() ?? []) {
    const font = fonts?.lookup(key);
    const baseFont = font instanceof PDFDict ? font.lookup(name('BaseFont')) : undefined;
    if (!(baseFont instanceof PDFName && PARTIAL.test(baseFont.decodeText()))) show(font, undefined);
  }
  return drawn;
}

function dictIn(dict: PDFDict | undefined, key: string): PDFDict | undefined {
  const value = dict?.lookup(name(key));
  return value instanceof PDFDict ? value : undefined;
}
