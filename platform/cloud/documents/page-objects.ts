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
  /** 0 for what the page itself draws, 1 for what lies in its forms, and so on. */
  depth: number;
}

const SAME: Matrix = [1, 0, 0, 1, 0, 0];
const MAX_DEPTH = 8;
/** A map may have millions, a hostile page any number. */
const MAX_OBJECTS = 200_000;

/** All that a page draws; what lies in a form follows it. */
export function objectsOf(page: PdfPage): PageObject[] {
  const found: PageObject[] = [];
  const visit = (handle: number, outer: Matrix, depth: number): void => {
    if (found.length >= MAX_OBJECTS) return;
    const type = lib.FPDFPageObj_GetType(handle);
    const matrix = combine(matrixOf(handle), outer);
    found.push({ handle, type, matrix, bounds: boundsOf(handle, outer), depth });
    if (type !== OBJECT.form || depth === MAX_DEPTH) return;
    const count = lib.FPDFFormObj_CountObjects(handle);
    for (let index = 0; index < count; index += 1) visit(lib.FPDFFormObj_GetObject(handle, index), matrix, depth + 1);
  };
  const count = lib.FPDFPage_CountObjects(page.handle);
  for (let index = 0; index < count; index += 1) visit(lib.FPDFPage_GetObject(page.handle, index), SAME, 0);
  return found;
}

/** Whether a picture is among these objects or in their forms; much faster than to look at each. */
export function holdPicture(count: number, objectAt: (index: number) => number, depth = 0): boolean {
  for (let index = 0; index < Math.min(count, MAX_OBJECTS); index += 1) {
    const object = objectAt(index);
    const type = lib.FPDFPageObj_GetType(object);
    if (type === OBJECT.image) return true;
    if (type !== OBJECT.form || depth === MAX_DEPTH) continue;
    const parts = lib.FPDFFormObj_CountObjects(object);
    if (holdPicture(parts, (part) => lib.FPDFFormObj_GetObject(object, part), depth + 1)) return true;
  }
  return false;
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
