/*
 * Sorts what a page draws besides its text into rules, pictures, bars, drawings and grounds, all
 * in the coordinates of the upright page. Each path is first traced into its sides and the area
 * around its points, and these decide where it goes; one path may land in several lists. Rules are
 * gathered piece by piece and joined only at the end, once all objects have been seen.
 */
import type { Matrix } from '../layers';
import { OBJECT, objectsOf } from '../page-objects';
import type { PageObject } from '../page-objects';
import { lib, readFloats, scratch } from '../pdfium';
import type { PdfPage } from '../pdfium';
import { around, heightOf, near, widthOf } from './area';
import type { Area } from './area';
import type { Upright } from './upright';

/** A straight line along the page's sides. */
export interface Rule {
  from: number;
  to: number;
  /** Its distance from the upper or left side. */
  at: number;
}

export interface Shapes {
  across: Rule[];
  down: Rule[];
  pictures: Area[];
  /** Filled rectangles: grounds of cells, bars of a chart. */
  bars: Area[];
  /** Curves and slanted lines. */
  drawings: Area[];
  /** Filled rectangles in the order in which they were painted. */
  grounds: Ground[];
}

export interface Ground extends Area {
  /** Six hexadecimal digits. */
  color: string;
}

type Point = readonly [x: number, y: number];

const [LINE_TO, BEZIER_TO, MOVE_TO] = [0, 1, 2];
/** What is thinner is a line, however it was drawn. */
const MAX_THICKNESS = 2.5;
const MIN_LENGTH = 4;
/**
 * Segments beyond this are ignored, so the outline of a longer path covers just its beginning.
 */
const MAX_SEGMENTS = 2000;
/** A hostile page may have any number of short lines beside each other. */
const MAX_LOOK_BACK = 200;

export function shapesOf(page: PdfPage, upright: Upright): Shapes {
  const found: Shapes = { across: [], down: [], pictures: [], bars: [], drawings: [], grounds: [] };
  for (const object of objectsOf(page)) {
    if (object.type === OBJECT.path) addPath(found, object, upright);
    else if (object.type === OBJECT.image) found.pictures.push(upright.toArea(object.bounds));
  }
  return { ...found, across: joined(found.across), down: joined(found.down) };
}

function addPath(found: Shapes, object: PageObject, upright: Upright): void {
  // Two integers of four bytes each, the fill mode and the stroke flag; a path with neither paints
  // nothing.
  const [isFilled, isStroked] = scratch(8, (p) => {
    lib.FPDFPath_GetDrawMode(object.handle, p, p + 4);
    return [0, 4].map((offset) => lib.pdfium.getValue(p + offset, 'i32') !== 0);
  });
  if (!isFilled && !isStroked) return;
  const { sides, whole, isCurved } = outlineOf(object, upright);
  // A filled rectangle of 100 by 1 is one rule along its middle, not a ground or a bar with four
  // sides.
  if (!isCurved && isThin(whole)) {
    addRule(found, whole);
    return;
  }
  // A side along the page has no thickness one way, while a long slanted one is thick both ways.
  // This comes before the check of the width, so a ground under the whole page keeps its colour
  // though it gives no rules.
  if (isFilled && !isCurved && sides.every(isThin)) found.grounds.push({ ...whole, color: fillColor(object) });
  // A ground under the whole page has no sides that anybody sees.
  if (!isStroked && widthOf(whole) > upright.width * 0.95) return;
  // A rectangle of 100 by 20 gives two rules across and two down, and is a bar as well if it has
  // no stroke.
  for (const side of sides) addRule(found, side);
  if (isCurved || !sides.every(isThin)) found.drawings.push(whole);
  else if (!isStroked) found.bars.push(whole);
}

/** As it looks on white paper. */
function fillColor({ handle }: PageObject): string {
  const [alpha = 255, ...parts] = scratch(16, (p) => {
    lib.FPDFPageObj_GetFillColor(handle, p, p + 4, p + 8, p + 12);
    // Alpha is written last but read first, so that the rest are red, green and blue in the order
    // of the digits.
    return [12, 0, 4, 8].map((offset) => lib.pdfium.getValue(p + offset, 'i32') & 0xff);
  });
  // Black with an alpha of 51 gives 255 - 51 = 204, or “cc”.
  const onWhite = (part: number): number => Math.round(255 + ((part - 255) * alpha) / 255);
  return parts.map((part) => onWhite(part).toString(16).padStart(2, '0')).join('');
}

const isThin = (area: Area): boolean => Math.min(widthOf(area), heightOf(area)) < MAX_THICKNESS;

interface Outline {
  /** Straight ones. */
  sides: Area[];
  whole: Area;
  isCurved: boolean;
}

function outlineOf({ handle, matrix }: PageObject, upright: Upright): Outline {
  const sides: Area[] = [];
  const points: Area[] = [];
  let isCurved = false;
  let start: Point | undefined;
  let last: Point | undefined;
  const count = Math.min(lib.FPDFPath_CountSegments(handle), MAX_SEGMENTS);
  for (let index = 0; index < count; index += 1) {
    const segment = lib.FPDFPath_GetPathSegment(handle, index);
    const kind = lib.FPDFPathSegment_GetType(segment);
    const [x = 0, y = 0] = scratch(8, (p) => {
      lib.FPDFPathSegment_GetPoint(segment, p, p + 4);
      return readFloats(p, 2);
    });
    const point = transform(matrix, x, y);
    // A point is an area without size, so that around can span them all, the control points of
    // curves included.
    points.push(upright.toArea([...point, ...point]));
    if (kind === MOVE_TO) start = point;
    else if (kind === BEZIER_TO) isCurved = true;
    else if (kind === LINE_TO && last) sides.push(upright.toArea([...last, ...point]));
    // The side back to the start has no segment of its own; without it a closed rectangle would
    // lack one edge.
    if (lib.FPDFPathSegment_GetClose(segment) && start) sides.push(upright.toArea([...point, ...start]));
    last = point;
  }
  return { sides, whole: around(points), isCurved };
}

function addRule(found: Shapes, { x0, y0, x1, y1 }: Area): void {
  if (y1 - y0 < MAX_THICKNESS && x1 - x0 > MIN_LENGTH) found.across.push({ from: x0, to: x1, at: (y0 + y1) / 2 });
  else if (x1 - x0 < MAX_THICKNESS && y1 - y0 > MIN_LENGTH) found.down.push({ from: y0, to: y1, at: (x0 + x1) / 2 });
}

/** Pieces of one line as one. */
function joined(rules: readonly Rule[]): Rule[] {
  const result: Rule[] = [];
  // Sorting by distance puts pieces of one line next to each other, which the search backwards
  // relies on.
  for (const rule of rules.toSorted((a, b) => a.at - b.at || a.from - b.from)) {
    let same: Rule | undefined;
    for (let index = result.length - 1; index >= Math.max(0, result.length - MAX_LOOK_BACK) && !same; index -= 1) {
      const other = result[index];
      // Whatever lies before this one is at least as far away, so looking on is useless.
      if (!other || !near(other.at, rule.at, 1.5)) break;
      // Gaps of up to 3 are bridged: 0 to 50 and 52 to 90 become 0 to 90, at the distance of the
      // first piece.
      if (rule.from <= other.to + 3 && rule.to >= other.from - 3) same = other;
    }
    if (same) Object.assign(same, { from: Math.min(same.from, rule.from), to: Math.max(same.to, rule.to) });
    else result.push({ ...rule });
  }
  return result;
}

const transform = ([a, b, c, d, e, f]: Matrix, x: number, y: number): Point => [a * x + c * y + e, b * x + d * y + f];
