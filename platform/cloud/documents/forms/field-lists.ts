import { PDFArray, PDFDict, PDFName, PDFNumber, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';

const [FIELDS, KIDS, PARENT, TYPE] = ['Fields', 'Kids', 'Parent', 'FT'].map((name) => PDFName.of(name)) as [
  ...[PDFName, PDFName, PDFName, PDFName],
];

const PUSH_BUTTON = 1 << 16;

/**
 * Careless programs leave references to deleted fields, on which the library fails, and don't list all fields that the
 * pages show.
 */
export function mendFieldLists(document: PDFDocument): void {
  const form = document.catalog.lookup(PDFName.of('AcroForm'));
  if (!(form instanceof PDFDict)) return;
  const listed = new Set<PDFDict>();
  const fields = form.lookup(FIELDS);
  if (fields instanceof PDFArray) keepFields(fields, listed);
  else form.set(FIELDS, document.context.obj([]));
  const list = form.lookup(FIELDS, PDFArray);
  for (const page of document.getPages()) {
    for (const annotation of page.node.Annots()?.asArray() ?? []) {
      const field = topmost(document, annotation);
      if (!field || listed.has(field.dict)) continue;
      const unlisted = document.context.obj([field.ref]);
      keepFields(unlisted, listed);
      list.push(field.ref);
    }
  }
}

function keepFields(list: PDFArray, listed: Set<PDFDict>): void {
  for (let index = list.size() - 1; index >= 0; index -= 1) {
    const field = list.lookup(index);
    if (!(field instanceof PDFDict) || listed.has(field)) {
      list.remove(index);
      continue;
    }
    listed.add(field);
    const kids = field.lookup(KIDS);
    if (kids instanceof PDFArray) keepFields(kids, listed);
  }
}

/** The field that this place on a page belongs to, with all that it is a part of. */
function topmost(document: PDFDocument, annotation: unknown): { dict: PDFDict; ref: PDFRef } | undefined {
  let field: { dict: PDFDict; ref: PDFRef } | undefined;
  let isFilledIn = false;
  const passed = new Set<PDFRef>();
  for (let ref = annotation; ref instanceof PDFRef && !passed.has(ref); ref = field.dict.get(PARENT)) {
    const dict = document.context.lookup(ref);
    if (!(dict instanceof PDFDict)) break;
    passed.add(ref);
    field = { dict, ref };
    isFilledIn ||= dict.has(TYPE) && !isPushButton(dict);
  }
  return isFilledIn ? field : undefined;
}

/** Animations are made of hundreds of them. */
function isPushButton(field: PDFDict): boolean {
  const flags = field.lookup(PDFName.of('Ff'));
  return flags instanceof PDFNumber && (flags.asNumber() & PUSH_BUTTON) !== 0;
}
