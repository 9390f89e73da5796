import { PDFArray, PDFDict, PDFHexString, PDFName, PDFNumber, PDFRef, PDFString } from '@cantoo/pdf-lib';
import type { PDFContext, PDFDocument, PDFObject, PDFPage } from '@cantoo/pdf-lib';
import { annotationRect, lib } from '../pdfium';
import type { Box, PdfDocument } from '../pdfium';
import type { HiddenWords } from './hidden-words';
import { searchFor } from '../reading/search/word-search';
import { removeUnseen } from './redact-page';
import { touches } from './regions';
import type { Regions } from './regions';

const name = (text: string): PDFName => PDFName.of(text);
/** Marks what has to leave the file once its look has become part of the page. */
const DOOMED = name('OstrelDoomed');
const HIDDEN = 0x02 | 0x20;
const LINK = 2;
const POPUP = 16;
const WIDGET = 20;

/** Marks the annotations in the boxes, but for one kind, and the whole field of each that shows one. */
export function markAnnotations(page: PDFPage, boxes: readonly Box[], kept?: string): void {
  for (const entry of page.node.Annots()?.asArray() ?? []) {
    const annotation = page.doc.context.lookup(entry);
    if (!(annotation instanceof PDFDict) || !boxes.some((box) => touches(rectOf(annotation), box))) continue;
    const kind = annotation.get(name('Subtype'));
    if (kept && kind === name(kept)) continue;
    doom(annotation);
    if (kind === name('Widget')) doomField(annotation);
  }
}

/**
 * The regions with the fields that hold a hidden word, but don't show it as text that could be found: its letters may
 * stand apart, or on their side.
 */
export function withFields(document: PDFDocument, regions: Regions, hidden: HiddenWords): Regions {
  const all = new Map(regions);
  const search = searchFor(hidden.words);
  document.getPages().forEach(({ node }, index) => {
    for (const entry of node.Annots()?.asArray() ?? []) {
      const widget = document.context.lookup(entry);
      if (!(widget instanceof PDFDict) || widget.get(name('Subtype')) !== name('Widget') || isHidden(widget)) continue;
      const rect = rectOf(widget);
      const boxes = all.get(index) ?? [];
      const holder = [widget, parentOf(widget)].find((field) => field?.has(name('V')));
      const value = holder?.lookup(name('V'));
      const isText = value instanceof PDFString || value instanceof PDFHexString;
      if (!isText || search(value.decodeText()).length === 0 || boxes.some((box) => touches(rect, box))) continue;
      all.set(index, [...boxes, rect]);
    }
  });
  return all;
}

/** Whether nobody sees the annotation. */
export function isHidden(annotation: PDFDict): boolean {
  const flags = annotation.lookup(name('F'));
  return flags instanceof PDFNumber && (flags.asNumber() & HIDDEN) !== 0;
}

export const doom = (dict: PDFDict): void => dict.set(DOOMED, PDFNumber.of(1));

function markAnswers(dicts: readonly PDFDict[]): void {
  // An answer may have answers of its own.
  for (let found = true; found;) {
    const answers = dicts.filter((dict) => !dict.has(DOOMED) && answered(dict)?.has(DOOMED));
    for (const answer of answers) doom(answer);
    found = answers.length > 0;
  }
}

/** The comment that a window or an answer belongs to. */
function answered(dict: PDFDict): PDFDict | undefined {
  const key = dict.get(name('Subtype')) === name('Popup') ? 'Parent' : 'IRT';
  const comment = dict.has(name('Rect')) ? dict.lookup(name(key)) : undefined;
  return comment instanceof PDFDict ? comment : undefined;
}

/** The value belongs to the field, which may show it in several places and inherit it from its parents. */
function doomField(widget: PDFDict): void {
  let field = widget;
  for (let parent = parentOf(field); parent && !field.has(name('T')); parent = parentOf(field)) field = parent;
  doom(field);
  const widgets = field.lookup(name('Kids'));
  if (widgets instanceof PDFArray) {
    for (let index = 0; index < widgets.size(); index += 1) {
      const other = widgets.lookup(index);
      if (other instanceof PDFDict) doom(other);
    }
  }
  const seen = new Set<PDFDict>();
  for (let parent = parentOf(field); parent && !seen.has(parent); parent = parentOf(parent)) {
    seen.add(parent);
    for (const key of ['V', 'DV', 'RV']) parent.delete(name(key));
  }
}

export function parentOf(dict: PDFDict): PDFDict | undefined {
  const parent = dict.lookup(name('Parent'));
  return parent instanceof PDFDict ? parent : undefined;
}

/** Takes what was marked out of the file with all that answers to it, whoever refers to them. */
export function removeMarked({ catalog, context }: PDFDocument): void {
  const objects = context.enumerateIndirectObjects();
  markAnswers(objects.flatMap(([, object]) => (object instanceof PDFDict ? [object] : [])));
  for (const [ref, object] of objects) if (object instanceof PDFDict && object.has(DOOMED)) context.delete(ref);
  // Many programs write the form within the catalog.
  for (const object of [...objects.map(([, object]) => object), catalog.lookup(name('AcroForm'))]) {
    if (!(object instanceof PDFDict)) continue;
    for (const key of ['Annots', 'Kids', 'Fields', 'CO', 'AF']) dropMissing(context, object.lookup(name(key)));
  }
}

function dropMissing(context: PDFContext, list: PDFObject | undefined): void {
  if (!(list instanceof PDFArray)) return;
  for (let index = list.size() - 1; index >= 0; index -= 1) {
    const entry = list.get(index);
    const isGone = entry instanceof PDFRef ? !context.lookup(entry) : entry instanceof PDFDict && entry.has(DOOMED);
    if (isGone) list.remove(index);
  }
}

function rectOf(annotation: PDFDict): Box {
  const rect = annotation.lookup(name('Rect'));
  if (!(rect instanceof PDFArray)) return [0, 0, 0, 0];
  const [a = 0, b = 0, c = 0, d = 0] = Array.from({ length: rect.size() }, (_, index) => {
    const value = rect.lookup(index);
    return value instanceof PDFNumber ? value.asNumber() : 0;
  });
  return [Math.min(a, c), Math.min(b, d), Math.max(a, c), Math.max(b, d)];
}

/**
 * Makes the look of annotations part of the page, so that only what lies in the boxes goes. Links leave with their
 * frames; it answers where these were.
 */
export function drawAnnotations(document: PdfDocument, index: number, boxes: readonly Box[]): Box[] {
  const links: Box[] = [];
  document.page(index, (page) => {
    // In their order, since one may cover another. What was drawn or removed leaves the list.
    for (let at = 0, left = lib.FPDFPage_GetAnnotCount(page.handle); left > 0; left -= 1) {
      const annotation = lib.FPDFPage_GetAnnot(page.handle, at);
      const rect = annotationRect(annotation);
      if (!boxes.some((box) => touches(rect, box))) {
        lib.FPDFPage_CloseAnnot(annotation);
        at += 1;
        continue;
      }
      const kind = lib.FPDFAnnot_GetSubtype(annotation);
      if (!lib.EPDFAnnot_HasAppearanceStream(annotation, 0)) {
        if (kind === WIDGET) lib.EPDFAnnot_GenerateFormFieldAP(annotation);
        else lib.EPDFAnnot_GenerateAppearance(annotation);
      }
      const isDrawn = kind !== LINK && kind !== POPUP && page.merge(annotation);
      lib.FPDFPage_CloseAnnot(annotation);
      if (isDrawn) continue;
      lib.FPDFPage_RemoveAnnot(page.handle, at);
      links.push(rect);
    }
    removeUnseen(page);
    lib.FPDFPage_GenerateContent(page.handle);
  });
  return links;
}
