/*
 * Paints annotations and form fields into the page content, then takes their objects out of the
 * file. The work passes one list of entries through three steps: collecting them page by page
 * while `Annots` is rewritten, finding or drawing pictures for each, and writing the operators
 * that place those pictures. A picture comes from the annotation itself, from `drawAppearances` or
 * from `TextAppearances`. The objects are removed last, once no step has to read them any more.
 */
import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, PdfString, Ref, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { apply, clockwise, combineAll, operands, shift } from '../pages/matrix';
import type { Matrix } from '../pages/matrix';
import { annotationsOf } from '../pages/annotations';
import { PageContent } from '../pages/page-content';
import { rotation } from '../pages/page-tree';
import type { Box, Page } from '../pages/page-tree';
import { shapeBox, statedBox } from './annotation-box';
import { drawAppearances, hasPictures, storedAppearance } from './drawn-appearances';
import { PASSWORD, PUSH_BUTTON, completeWidget, hasFlag, shownText, showsText } from './field';
import { TextAppearances } from './text-appearance';

/** The flags of annotations; those of form fields are in `field.ts`. */
const HIDDEN = 1 << 1;
/**
 * PDF numbers flag bits from 1, so NoRotate, bit 5, is `1 << 4`.
 */
const STAYS_UPRIGHT = 1 << 4;
const NOT_ON_SCREEN = 1 << 5;

const LEADING_ELSEWHERE = ['Link', 'Sound', 'Movie', 'Screen', 'RichMedia', '3D'];

/** Text that the usual fonts of forms can show. */
const WESTERN = /^[\t\r\n\x20-\x7e\xa0-\xff–—‘’‚“”„•…€Œœ™]*$/;

/** An annotation that becomes part of its page. */
interface Shown {
  readonly page: Page;
  readonly annotation: Dict;
  readonly box: Box;
  /**
   * Filled by `addPictures` and painted in this order, so a later picture covers an earlier one.
   * It holds two when our text lies over a drawing of PDFium, and may stay empty, in which case
   * nothing is painted.
   */
  readonly pictures: Ref[];
}

/**
 * Draws annotations and form fields into the pages and removes them. Other references to them are removed when the
 * document is saved.
 */
export function flattenAnnotations(file: PdfFile, pages: readonly Page[]): void {
  const removed: Ref[] = [];
  const shown: Shown[] = [];
  for (const page of pages) {
    const annotations = file.array(page.dict.get('Annots'));
    if (!annotations) continue;
    const isKept = (each: PdfValue): boolean => leadsElsewhere(file.dict(each));
    // Hidden annotations and popups are collected here too, so they disappear without being drawn.
    // The references are only noted for now, because the drawing steps still need what the
    // annotations refer to.
    removed.push(...annotationsOf(file, page).filter((each) => !isKept(each)));
    for (const each of annotations) {
      const annotation = isKept(each) ? undefined : file.dict(each);
      const entry = annotation && toShown(file, page, annotation);
      if (entry) shown.push(entry);
    }
    const kept = annotations.filter(isKept);
    if (kept.length > 0) page.dict.set('Annots', kept);
    else page.dict.delete('Annots');
    file.touch(page.ref);
  }
  addPictures(file, shown);
  drawAll(file, shown);

  for (const ref of removed) file.remove(ref);
}

/** Links, attached files, recordings and models stay, since no drawing can take their place. */
const leadsElsewhere = (annotation: Dict | undefined): boolean =>
  annotation?.has('FS') === true || LEADING_ELSEWHERE.some((kind) => isName(annotation?.get('Subtype'), kind));

/**
 * Gives nothing for an annotation that must not be painted: a popup, one hidden by its flags, or
 * one whose box has no area.
 */
function toShown(file: PdfFile, page: Page, annotation: Dict): Shown | undefined {
  const subtype = annotation.get('Subtype');
  const flags = file.number(annotation.get('F')) ?? 0;
  // The two flags together are 2 + 32 = 34. `F` 4 gives 4 & 34 = 0 and is drawn; `F` 36 gives 32
  // and is left out.
  if (isName(subtype, 'Popup') || (flags & (HIDDEN | NOT_ON_SCREEN)) !== 0) return undefined;
  const box = hasPictures(file, annotation) ? statedBox(file, annotation) : shapeBox(file, annotation);
  // Written as a negation so that a box with NaN in it is refused as well.
  if (!(box[2] > box[0] && box[3] > box[1])) return undefined;
  const complete = isName(subtype, 'Widget') ? completeWidget(file, annotation) : new Dict(annotation);
  // `Rect` is overwritten with the chosen box, so that the drawing of missing appearances and the
  // later placement work with the same measurements.
  return { page, annotation: complete.set('Rect', [...box]), box, pictures: [] };
}

/** Finds an appearance for every annotation, or draws one. */
function addPictures(file: PdfFile, shown: readonly Shown[]): void {
  const isOutdated = file.get(file.dict(file.catalog.get('AcroForm'))?.get('NeedAppearances')) === true;
  const missing: Shown[] = [];
  for (const each of shown) {
    const isText = showsText(each.annotation);
    // Has to come before the look-up below, because `AS` names the state whose appearance counts.
    if (isOutdated) showValue(file, each.annotation);
    // When the form calls its appearances outdated, a stored picture of text is ignored and the
    // field is drawn anew. Check boxes keep theirs, since only the choice of state can be wrong.
    const stored = isOutdated && isText ? undefined : storedAppearance(file, each.annotation);
    if (stored) each.pictures.push(stored);
    // A button without an appearance for its current state shows nothing.
    else if (!hasPictures(file, each.annotation) || isText) missing.push(each);
  }
  if (missing.length > 0) drawPictures(file, missing);
}

/** Draws missing appearances with PDFium, and text with our own fonts where PDFium lacks the characters. */
function drawPictures(file: PdfFile, missing: readonly Shown[]): void {
  // Holds the text we must set ourselves, or undefined where PDFium can do it. Annotations with
  // such text go to PDFium without it, so that it supplies only the surroundings and the text
  // isn't drawn twice.
  const own = new Map(missing.map((each) => [each, foreignText(file, each.annotation)]));
  const drawn = drawAppearances(
    file,
    missing.map((each) => (own.get(each) === undefined ? each.annotation : withoutText(each.annotation))),
  );
  // One instance serves all entries, so that they share their fonts.
  const texts = new TextAppearances(file);
  missing.forEach((each, index) => {
    const { annotation, box, pictures } = each;
    const width = box[2] - box[0];
    const height = box[3] - box[1];
    // Results are matched by position, so `drawn` has to keep the order of `missing`.
    const picture = drawn[index];
    if (picture) pictures.push(picture);
    // Foreign text is set even over a picture. Other text is set only if PDFium gave no picture,
    // since otherwise the picture already has it.
    const text = own.get(each) ?? (picture ? undefined : textOf(file, annotation));
    if (text) pictures.push(texts.text(annotation, text, width, height));
    // Ends only this entry. What follows is a substitute for stamps and push buttons that got no
    // picture.
    if (picture) return;
    if (isName(annotation.get('Subtype'), 'Stamp')) {
      const name = annotation.get('Name');
      pictures.push(texts.stamp(name instanceof Name ? name.text : 'Draft', width, height));
    } else if (isName(annotation.get('FT'), 'Btn') && hasFlag(file, annotation, PUSH_BUTTON)) {
      pictures.push(texts.button(annotation, width, height));
    }
  });
  // Must follow the last text, stamp and button, because the fonts are stored only now.
  texts.finish();
}

/** Selects the appearance that matches a field's value, since some programs change only the value. */
function showValue(file: PdfFile, annotation: Dict): void {
  const value = file.get(annotation.get('V'));
  const states = file.get(file.dict(annotation.get('AP'))?.get('N'));
  // Only buttons have a name as value and a dictionary of states. A button with the states `1` and
  // `Off` is switched to `Off` when the value is `2`, and to `1` when it is `1`.
  if (value instanceof Name && states instanceof Dict) {
    annotation.set('AS', states.has(value.text) ? value : Name.of('Off'));
  }
}

/** The text of an annotation, if it has signs that ordinary fonts lack. */
function foreignText(file: PdfFile, annotation: Dict): string | undefined {
  const text = textOf(file, annotation);
  // A single character outside the set is enough to return the whole text: "Zoë" gives undefined,
  // "Łódź" is returned.
  return text === undefined || WESTERN.test(text) ? undefined : text;
}

/**
 * For a password field the result is undefined, which keeps its value from being written out in
 * our fonts.
 */
function textOf(file: PdfFile, annotation: Dict): string | undefined {
  if (isName(annotation.get('Subtype'), 'FreeText')) return file.text(annotation.get('Contents'));
  const isReadable = showsText(annotation) && !hasFlag(file, annotation, PASSWORD);
  return isReadable ? shownText(file, annotation) : undefined;
}

/**
 * Works on a dictionary of its own, because `drawPictures` reads the text and the chosen options
 * from the annotation afterwards.
 */
function withoutText(annotation: Dict): Dict {
  const empty = new Dict(annotation);
  for (const key of ['V', 'Opt', 'I', 'RC']) empty.delete(key);
  return empty.set('Contents', PdfString.ofText(''));
}

function drawAll(file: PdfFile, shown: readonly Shown[]): void {
  const drawer = new PageContent(file);
  // Collects one string per page, so that `drawAbove` is called once for each page with drawings.
  const drawings = new Map<Page, string>();
  for (const { page, annotation, box, pictures } of shown) {
    for (const picture of pictures) {
      const matrix = placement(file, page, annotation, box, picture);
      if (!matrix) continue;
      // `q` and `Q` confine the matrix to this picture; without them it would also move the
      // pictures after it.
      const drawing = `q ${operands(matrix)} cm /${drawer.name(page, 'XObject', picture)} Do Q\n`;
      const layer = annotation.get('OC');
      // What lies on a hidden layer stays hidden.
      const layered =
        layer instanceof Ref ? `/OC /${drawer.name(page, 'Properties', layer)} BDC\n${drawing}EMC\n` : drawing;
      drawings.set(page, (drawings.get(page) ?? '') + layered);
    }
  }
  for (const [page, drawing] of drawings) drawer.drawAbove(page, drawing);
}

/** Fits the appearance into the annotation's box on the page. */
function placement(file: PdfFile, page: Page, annotation: Dict, box: Box, picture: Ref): Matrix | undefined {
  const dict = file.dict(picture);
  const numbers = (key: string): number[] => (file.array(dict?.get(key)) ?? []).map((value) => file.number(value) ?? 0);
  // A missing `BBox` becomes four zeros and is turned down below as empty; a missing `Matrix`
  // becomes the identity.
  const [left = 0, bottom = 0, right = 0, top = 0] = numbers('BBox');
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = numbers('Matrix');
  const corners = [
    [left, bottom],
    [right, bottom],
    [left, top],
    [right, top],
  ].map(([x = 0, y = 0]) => apply([a, b, c, d, e, f], x, y));
  // All four corners are compared because `Matrix` may turn the picture, so that another corner
  // becomes the lowest or leftmost.
  const x0 = Math.min(...corners.map(([x]) => x));
  const x1 = Math.max(...corners.map(([x]) => x));
  const y0 = Math.min(...corners.map(([, y]) => y));
  const y1 = Math.max(...corners.map(([, y]) => y));
  if (!(x1 > x0 && y1 > y0)) return undefined;
  // `Do` needs a form XObject, and a stored appearance may lack these entries.
  dict?.set('Type', Name.of('XObject')).set('Subtype', Name.of('Form'));
  file.touch(picture);
  const scaleX = (box[2] - box[0]) / (x1 - x0);
  const scaleY = (box[3] - box[1]) / (y1 - y0);
  // A `BBox` of 0 0 100 20 turned by the matrix 0 1 -1 0 0 0 covers x from -20 to 0 and y from 0
  // to 100. For the box 50 700 90 900 both scales are 2 and the shift is 90 and 700, so x = -20
  // lands on 50.
  const fitted: Matrix = [scaleX, 0, 0, scaleY, box[0] - x0 * scaleX, box[1] - y0 * scaleY];
  const turn = rotation(file, page);
  if (turn === 0 || ((file.number(annotation.get('F')) ?? 0) & STAYS_UPRIGHT) === 0) return fitted;
  // Turns the picture against the page's rotation about the box's top left corner, which therefore
  // stays where it is.
  return combineAll(fitted, shift(-box[0], -box[3]), clockwise(-turn), shift(box[0], box[3]));
}
