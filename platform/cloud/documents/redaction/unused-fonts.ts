import { PDFArray, PDFDict, PDFName, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';

const name = (text: string): PDFName => PDFName.of(text);
const CHOSEN_FONT = /\/([^\s/<>[\](){}%]+)\s+[-+.\d]+\s+Tf/g;
/** What a drawing may use that draws in its turn. */
const DRAWING = ['XObject', 'Pattern', 'ExtGState', 'Font'].map(name);
/** Parts of a font that draw nothing with another one. */
const LETTERS = ['FontDescriptor', 'DescendantFonts', 'ToUnicode', 'Encoding'].map(name);

/**
 * Takes away fonts that no text has any more. Many programs put into a font only the letters that they need, one after
 * the other: what was made for a removed name spells it.
 */
export function removeUnusedFonts(document: PDFDocument): void {
  const used = usedFonts(document);
  for (const [ref, object] of document.context.enumerateIndirectObjects()) {
    if (isFont(object) && !used.has(object)) document.context.delete(ref);
  }
}

/** Parts of fonts call themselves fonts too. */
const isFont = (object: PDFObject | undefined): boolean =>
  object instanceof PDFDict && object.get(name('Type')) === name('Font') && !object.has(name('CIDSystemInfo'));

function usedFonts(document: PDFDocument): Set<unknown> {
  const { context, catalog } = document;
  const used = new Set<unknown>();
  const seen = new Map<PDFObject, Set<unknown>>();

  const read = (streams: readonly (PDFObject | undefined)[], resources: PDFDict | undefined): void => {
    const fonts = dictIn(resources, 'Font');
    const content = contentOf(streams.map((stream) => context.lookup(stream)));
    const chosen = content === undefined ? fonts?.keys() : Array.from(content.matchAll(CHOSEN_FONT), fontName);
    for (const font of chosen ?? []) used.add(fonts?.lookup(font));
    for (const kind of DRAWING) visit(resources?.get(kind), resources);
  };
  /** Reads all drawings in there, which may use what is around them. */
  const visit = (entry: PDFObject | undefined, around: PDFDict | undefined): void => {
    const object = context.lookup(entry);
    if (!object || seen.get(object)?.has(around)) return;
    seen.set(object, (seen.get(object) ?? new Set()).add(around));
    if (object instanceof PDFRawStream) {
      if (object.dict.get(name('Subtype')) !== name('Image'))
        read([object], dictIn(object.dict, 'Resources') ?? around);
    } else if (object instanceof PDFArray) {
      for (const part of object.asArray()) {
        // A graphics state names its font by itself.
        if (isFont(context.lookup(part))) used.add(context.lookup(part));
        visit(part, around);
      }
    } else if (object instanceof PDFDict) {
      const resources = dictIn(object, 'Resources') ?? around;
      for (const [key, part] of object.entries()) if (!LETTERS.includes(key)) visit(part, resources);
    }
  };

  for (const { node } of document.getPages()) {
    const contents = node.Contents();
    read(contents instanceof PDFArray ? contents.asArray() : [contents], node.Resources());
    for (const entry of node.Annots()?.asArray() ?? []) {
      const annotation = context.lookup(entry);
      if (annotation instanceof PDFDict) visit(annotation.get(name('AP')), undefined);
    }
  }
  // Fields may need any of theirs when somebody fills them in.
  const form = catalog.lookup(name('AcroForm'));
  const fonts = form instanceof PDFDict ? dictIn(dictIn(form, 'DR'), 'Font') : undefined;
  for (const font of fonts?.keys() ?? []) used.add(fonts?.lookup(font));
  return used;
}

const fontName = ([, font = '']: RegExpExecArray): PDFName => name(font);

function dictIn(dict: PDFDict | undefined, key: string): PDFDict | undefined {
  const value = dict?.lookup(name(key));
  return value instanceof PDFDict ? value : undefined;
}

/** Undefined when a part can't be read. */
function contentOf(streams: readonly (PDFObject | undefined)[]): string | undefined {
  try {
    const parts = streams.map((stream) => (stream instanceof PDFRawStream ? decodePDFRawStream(stream).decode() : []));
    return parts.map((part) => Buffer.from(part).toString('latin1')).join('\n');
  } catch {
    return undefined;
  }
}
