import type { Matrix } from './layers';
import { lib, readFloats, scratch } from './pdfium';
import type { Box, PdfPage } from './pdfium';

/** The library's kinds of page objects. */
export const OBJECT = { text: 1, path: 2, image: 3, shading: 4, form: 5 } as const;

export interface PageObject {
  handle: number;
  type: number;
  /** From the object's own space to the page's; pictures are one unit wide and high. */
  matrix: Matrix;
  bounds: Box;
  /** From the space of what it lies in to the page's. */
  outer: Matrix;
  /** The form that it lies in. */
  form?: PageObject | undefined;
  /** 0 for what the page itself draws, 1 for what lies in its forms, and so on. */
  depth: number;
}

/** Whether nobody sees a text, such as one that was read from a scan. */
export const isInvisible = (text: number): boolean => lib.FPDFTextObj_GetTextRenderMode(text) === 3;

const SAME: Matrix = [1, 0, 0, 1, 0, 0];
/** A map may have millions, a hostile page any number. */
export const MAX_OBJECTS = 200_000;
/** Of a path that cuts off texts: a cell has no more, and thousands of texts may share it. */
const MOST_TEXT_POINTS = 20;

/** All that a page draws; what lies in a form follows it. */
export function objectsOf(page: PdfPage): PageObject[] {
  const found: PageObject[] = [];
  const visit = (handle: number, outer: Matrix, depth: number, form?: PageObject): void => {
    if (found.length >= MAX_OBJECTS) return;
    const type = lib.FPDFPageObj_GetType(handle);
    const matrix = combine(matrixOf(handle), outer);
    const object = { handle, type, matrix, bounds: boundsOf(handle, outer), outer, form, depth };
    found.push(object);
    if (type !== OBJECT.form) return;
    const count = lib.FPDFFormObj_CountObjects(handle);
    for (let index = 0; index < count; index += 1)
      visit(lib.FPDFFormObj_GetObject(handle, index), matrix, depth + 1, object);
  };
  const count = lib.FPDFPage_CountObjects(page.handle);
  for (let index = 0; index < count; index += 1) visit(lib.FPDFPage_GetObject(page.handle, index), SAME, 0);
  return found;
}

/** What can be seen of an object at most: around it lies what cuts it off. */
export function shownPart(
  { type, handle, bounds, outer, form }: PageObject,
  mostPoints = type === OBJECT.text ? MOST_TEXT_POINTS : Infinity,
): Box {
  const clip = lib.FPDFPageObj_GetClipPath(handle);
  const count = clip === 0 ? 0 : lib.FPDFClipPath_CountPaths(clip);
  let [left, bottom, right, top] = bounds;
  const cut = ([l, b, r, t]: Box): void => {
    [left, bottom, right, top] = [Math.max(left, l), Math.max(bottom, b), Math.min(right, r), Math.min(top, t)];
  };
  for (let path = 0; path < count; path += 1) {
    const length = lib.FPDFClipPath_CountPathSegments(clip, path);
    if (length <= 0 || length > mostPoints) continue;
    const points = Array.from({ length }, (_, index) => pointOf(lib.FPDFClipPath_GetPathSegment(clip, path, index)));
    const xs = points.map(([x]) => x);
    const ys = points.map(([, y]) => y);
    cut(movedBox([Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)], outer));
  }
  if (form) cut(shownPart(form, mostPoints));
  return [left, bottom, Math.max(left, right), Math.max(bottom, top)];
}

/** Where a piece of a path ends, in the path's own space. */
export const pointOf = (segment: number): [x: number, y: number] =>
  scratch(8, (p) => {
    lib.FPDFPathSegment_GetPoint(segment, p, p + 4);
    const [x = 0, y = 0] = readFloats(p, 2);
    return [x, y];
  });

/** These objects and those in their forms; much faster than to look at each. */
export function* handlesOf(count: number, objectAt: (index: number) => number): Generator<number> {
  for (let index = 0; index < Math.min(count, MAX_OBJECTS); index += 1) {
    const object = objectAt(index);
    yield object;
    if (lib.FPDFPageObj_GetType(object) !== OBJECT.form) continue;
    const parts = lib.FPDFFormObj_CountObjects(object);
    yield* handlesOf(parts, (part) => lib.FPDFFormObj_GetObject(object, part));
  }
}

/** Where each of them stands among all objects of the page. */
export function numbersOf(page: PdfPage): Map<number, number> {
  const count = lib.FPDFPage_CountObjects(page.handle);
  const handles = handlesOf(count, (index) => lib.FPDFPage_GetObject(page.handle, index));
  return new Map(Array.from(handles, (handle, index) => [handle, index]));
}

/** What a font calls itself; empty where it has no name. */
export const fontName = (font: number): string =>
  scratch(256, (p) => (lib.FPDFFont_GetBaseFontName(font, p, 256) > 0 ? lib.pdfium.UTF8ToString(p) : ''));

function matrixOf(object: number): Matrix {
  return scratch(24, (p) => {
    if (!lib.FPDFPageObj_GetMatrix(object, p)) return SAME;
    const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = readFloats(p, 6);
    return [a, b, c, d, e, f];
  });
}

function boundsOf(object: number, outer: Matrix): Box {
  return scratch(16, (p) => {
    if (!lib.FPDFPageObj_GetBounds(object, p, p + 4, p + 8, p + 12)) return [0, 0, 0, 0];
    const [left = 0, bottom = 0, right = 0, top = 0] = readFloats(p, 4);
    return movedBox([left, bottom, right, top], outer);
  });
}

/** What surrounds the box when it has been moved and turned. */
export function movedBox([left, bottom, right, top]: Box, [a, b, c, d, e, f]: Matrix): Box {
  const xs = [left, right].flatMap((x) => [bottom, top].map((y) => a * x + c * y + e));
  const ys = [left, right].flatMap((x) => [bottom, top].map((y) => b * x + d * y + f));
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

const combine = ([A, B, C, D, E, F]: Matrix, [a, b, c, d, e, f]: Matrix): Matrix => [
  A * a + B * c,
  A * b + B * d,
  C * a + D * c,
  C * b + D * d,
  E * a + F * c + e,
  E * b + F * d + f,
];
