import type { Matrix } from '../../layers';
import { PATTERN, colorOf } from '../../object-color';
import { OBJECT, objectsOf, pointOf, shownPart } from '../../page-objects';
import type { PageObject } from '../../page-objects';
import { lib, readFloats, scratch } from '../../pdfium';
import type { PdfPage } from '../../pdfium';
import { around, heightOf, near, sizeOf, widthOf } from '../../area';
import type { Area } from '../../area';
import { SHAPES } from '../tolerances';
import type { Upright } from '../upright';

/** Something that is drawn, and the page's objects that draw it, by their numbers. */
export interface Shape extends Area {
  objects: readonly number[];
  /** Six hexadecimal digits; pictures have none. */
  color?: string;
  /** How many sides and curves it consists of. */
  sides?: number;
}

/** A straight line along the page's sides. */
export interface Rule {
  from: number;
  to: number;
  /** Its distance from the upper or left side. */
  at: number;
  thickness: number;
  color: string;
  objects: readonly number[];
}

export type Drawn = Rule | Shape;

export const levelArea = ({ from, to, at }: Rule): Area => ({ x0: from, x1: to, y0: at, y1: at });
export const uprightArea = ({ from, to, at }: Rule): Area => ({ x0: at, x1: at, y0: from, y1: to });

/** Whether one of these lines, which run down, meets it. */
export const isMet = ({ x0, x1, y0, y1 }: Area, down: readonly Rule[]): boolean =>
  down.some(({ at, from, to }) => at > x0 - 2 && at < x1 + 2 && from < y1 + 2 && to > y0 - 2);

/** All that people see of a page besides its text. */
export interface Shapes {
  across: Rule[];
  down: Rule[];
  pictures: Shape[];
  /** Filled rectangles in the order in which they were painted. */
  grounds: Shape[];
  /** Curves, slanted lines and shades. */
  drawings: Shape[];
}

/** All that is left when some of it is taken out. */
export function without(shapes: Shapes, taken: ReadonlySet<Drawn>): Shapes {
  const left = <T extends Drawn>(drawn: readonly T[]): T[] => drawn.filter((each) => !taken.has(each));
  const { across, down, pictures, grounds, drawings } = shapes;
  return {
    ...{ across: left(across), down: left(down), pictures: left(pictures) },
    ...{ grounds: left(grounds), drawings: left(drawings) },
  };
}

const BEZIER_TO = 1;
const MOVE_TO = 2;
const WHITE = 'ffffff';

interface Found extends Shapes {
  /** Too small to be anything by themselves. */
  dots: Shape[];
}

export function shapesOf(page: PdfPage, upright: Upright): Shapes {
  const found: Found = { across: [], down: [], pictures: [], grounds: [], drawings: [], dots: [] };
  objectsOf(page).forEach((object, index) => {
    if (object.type === OBJECT.text || object.type === OBJECT.form) return;
    const shown = upright.toArea(shownPart(object));
    const shape = { ...shown, objects: [index] };
    const isOutside = shown.x1 < 0 || shown.y1 < 0 || shown.x0 > upright.width || shown.y0 > upright.height;
    if (isOutside || widthOf(shown) + heightOf(shown) === 0) return;
    if (object.type === OBJECT.path) addPath(found, object, shape, upright);
    else if (object.type === OBJECT.image) found.pictures.push(shape);
    else found.drawings.push(shape);
  });
  const { dots, ...shapes } = found;
  // The corners of a table's cells lie far apart.
  const covered = dots.reduce((sum, dot) => sum + sizeOf(dot), 0);
  const isCode = dots.length > SHAPES.mostDots && covered > sizeOf(around(dots)) * SHAPES.leastCovered;
  const drawings = isCode ? [...shapes.drawings, ...dots] : shapes.drawings;
  return { ...shapes, across: joined(found.across), down: joined(found.down), drawings };
}

function addPath(found: Found, object: PageObject, shape: Shape, upright: Upright): void {
  const [isFilled, isStroked] = scratch(8, (p) => {
    lib.FPDFPath_GetDrawMode(object.handle, p, p + 4);
    return [0, 4].map((offset) => lib.pdfium.getValue(p + offset, 'i32') !== 0);
  });
  const isBelow = (other: Shape): boolean => !!other.color && holds(other, shape);
  // A map may have any number of drawings.
  const below = [found.grounds.findLast(isBelow), found.drawings.slice(-SHAPES.lookBack).findLast(isBelow)]
    .flatMap((other) => other ?? [])
    .sort((a, b) => (b.objects[0] ?? 0) - (a.objects[0] ?? 0));
  // On a ground all is seen: the head of a table may have the color of its lines.
  const under = (below[0]?.color ?? WHITE) === WHITE ? WHITE : '';
  const fill = isFilled ? colorOf(object, 'FPDFPageObj_GetFillColor') : under;
  const stroke = isStroked ? colorOf(object, 'FPDFPageObj_GetStrokeColor') : under;
  // What nobody sees rules nothing.
  if (fill === under && stroke === under) return;
  const color = fill === under ? stroke : fill;
  const thickness = isStroked
    ? scratch(4, (p) => (lib.FPDFPageObj_GetStrokeWidth(object.handle, p), readFloats(p, 1)[0] ?? 0))
    : 0;
  const look = { color, thickness: thickness * Math.hypot(object.matrix[0], object.matrix[1]), objects: shape.objects };
  const pieces = piecesOf(object, upright);
  // The squares of a code are too small to be anything by themselves.
  const isDot = ({ sides }: Piece): boolean => Math.max(widthOf(around(sides)), heightOf(around(sides))) < SHAPES.dot;
  if (pieces.filter(isDot).length > SHAPES.mostDots) {
    found.drawings.push({ ...shape, sides: pieces.length });
    return;
  }
  pieces.forEach(({ sides, isStraight }, index) => {
    const piece = { ...cut(around(sides), shape), objects: shape.objects };
    // A thin area is as thick as it is, and a line that runs a little aslant only as its stroke.
    const own = fill === under ? 0 : Math.min(widthOf(piece), heightOf(piece));
    if (isStraight && isThin(piece)) addRule(found, piece, { ...look, thickness: Math.max(look.thickness, own) });
    else if (!isStraight || !sides.every(isThin))
      found.drawings.push({
        ...piece,
        ...(fill !== under && fill !== PATTERN && { color: fill }),
        sides: sides.length,
      });
    else {
      // Of a frame, the inner side is cut out.
      const isFrame = [pieces[index - 1], pieces[index + 1]].some((other) => other && isAround(other.sides, sides));
      if (fill === PATTERN) found.drawings.push(piece);
      else if (fill !== under && !isFrame) found.grounds.push({ ...piece, color: fill });
      if (stroke !== under || isFrame)
        for (const side of sides) addRule(found, cut(side, shape), { ...look, color: isFrame ? fill : stroke });
    }
  });
}

function isAround(others: readonly Area[], sides: readonly Area[]): boolean {
  const a = around(others);
  const b = around(sides);
  return (['x0', 'y0', 'x1', 'y1'] as const).every((side) => near(a[side], b[side], SHAPES.thickest));
}

const holds = (outer: Area, inner: Area): boolean =>
  inner.x0 > outer.x0 - 1 && inner.x1 < outer.x1 + 1 && inner.y0 > outer.y0 - 1 && inner.y1 < outer.y1 + 1;

const cut = (side: Area, { x0, y0, x1, y1 }: Area): Area => ({
  x0: Math.min(x1, Math.max(x0, side.x0)),
  y0: Math.min(y1, Math.max(y0, side.y0)),
  x1: Math.max(x0, Math.min(x1, side.x1)),
  y1: Math.max(y0, Math.min(y1, side.y1)),
});

const isThin = (area: Area): boolean => Math.min(widthOf(area), heightOf(area)) < SHAPES.thickest;

interface Piece {
  sides: Area[];
  isStraight: boolean;
}

/** One path may draw many things, each from another point. */
function piecesOf({ handle, matrix }: PageObject, upright: Upright): Piece[] {
  const pieces: Piece[] = [];
  let start: Area | undefined;
  let last: Area | undefined;
  const count = Math.min(lib.FPDFPath_CountSegments(handle), SHAPES.mostSegments);
  for (let index = 0; index < count; index += 1) {
    const segment = lib.FPDFPath_GetPathSegment(handle, index);
    const kind = lib.FPDFPathSegment_GetType(segment);
    const [x, y] = transform(matrix, ...pointOf(segment));
    const point = upright.toArea([x, y, x, y]);
    let piece = pieces.at(-1);
    if (kind === MOVE_TO || !piece) {
      start = point;
      piece = { sides: [], isStraight: true };
      pieces.push(piece);
    } else if (last) piece.sides.push(around([last, point]));
    if (kind === BEZIER_TO) piece.isStraight = false;
    if (lib.FPDFPathSegment_GetClose(segment) && start) piece.sides.push(around([point, start]));
    last = point;
  }
  return pieces.filter(({ sides }) => sides.length > 0);
}

function addRule(found: Found, { x0, y0, x1, y1 }: Area, look: Omit<Rule, 'from' | 'to' | 'at'>): void {
  const width = x1 - x0;
  const height = y1 - y0;
  if (height <= width && width > SHAPES.shortest) found.across.push({ ...look, from: x0, to: x1, at: (y0 + y1) / 2 });
  else if (height > SHAPES.shortest) found.down.push({ ...look, from: y0, to: y1, at: (x0 + x1) / 2 });
  else found.dots.push({ x0, y0, x1, y1, objects: look.objects, color: look.color });
}

/** Pieces of one line as one. */
function joined(rules: readonly Rule[]): Rule[] {
  const result: Rule[] = [];
  for (const rule of rules.toSorted((a, b) => a.at - b.at || a.from - b.from)) {
    const same = result
      .slice(-SHAPES.lookBack)
      .findLast(
        ({ at, from, to }) =>
          near(at, rule.at, SHAPES.sameLine) && rule.from <= to + SHAPES.gap && rule.to >= from - SHAPES.gap,
      );
    if (!same) result.push({ ...rule });
    else {
      const from = Math.min(same.from, rule.from);
      const to = Math.max(same.to, rule.to);
      Object.assign(same, { from, to, objects: [...same.objects, ...rule.objects] });
    }
  }
  return result;
}

const transform = ([a, b, c, d, e, f]: Matrix, x: number, y: number): [number, number] => [
  a * x + c * y + e,
  b * x + d * y + f,
];
