import { direct, readFloats, scratch } from '../../pdfium';

/**
 * Letters that are one stroke, and which share of their frame they fill at least if they have no serifs, which reach out
 * of it and leave white beside it.
 */
const STROKES = [
  ['l', 0.8],
  ['i', 0.6],
  ['I', 0.8],
] as const;
const MOVE = 2;

/** Whether strokes have no serifs, for each of these letters that is one; `fonts` are those that draw them. */
export const plainStrokes = (fonts: ReadonlyMap<string, number>): boolean[] =>
  STROKES.flatMap(([letter, leastFill]) => {
    const font = fonts.get(letter);
    const fill = font === undefined ? NaN : fillOf(pointsOf(font, letter));
    return Number.isFinite(fill) ? [fill > leastFill] : [];
  });

/** In letter sizes, without the white beside it; undefined where a font only has a picture of the letter. */
export function drawnSides(font: number, letter: string): [width: number, height: number] | undefined {
  const points = pointsOf(font, letter);
  return points.length === 0 ? undefined : [reachOf(points.map(({ x }) => x)), reachOf(points.map(({ y }) => y))];
}

/** Whether a font has one drawing for both, such as a capital that it also calls a small letter. */
export function isSameDrawing(font: number, a: string, b: string): boolean {
  const one = pointsOf(font, a);
  const other = pointsOf(font, b);
  return (
    one.length > 0 &&
    one.length === other.length &&
    one.every(({ x, y }, index) => x === other[index]?.x && y === other[index].y)
  );
}

interface Point {
  x: number;
  y: number;
  isFirst: boolean;
}

/** None where a font only has a picture of the letter. */
function pointsOf(font: number, letter: string): Point[] {
  const path = direct.FPDFFont_GetGlyphPath(font, letter.codePointAt(0) ?? 0, 1);
  const count = path === 0 ? 0 : direct.FPDFGlyphPath_CountGlyphSegments(path);
  return scratch(8, (p) =>
    Array.from({ length: Math.max(0, count) }, (_, index) => {
      const segment = direct.FPDFGlyphPath_GetGlyphPathSegment(path, index);
      direct.FPDFPathSegment_GetPoint(segment, p, p + 4);
      const [x = 0, y = 0] = readFloats(p, 2);
      return { x, y, isFirst: direct.FPDFPathSegment_GetType(segment) === MOVE };
    }),
  );
}

/** The share of its frame that a drawing fills; curves count as the lines between their points. */
function fillOf(points: readonly Point[]): number {
  let sum = 0;
  let first = points[0];
  points.forEach((point, index) => {
    if (point.isFirst) first = point;
    const next = points[index + 1];
    const to = (next && !next.isFirst ? next : first) ?? point;
    sum += point.x * to.y - to.x * point.y;
  });
  return Math.abs(sum) / 2 / (reachOf(points.map(({ x }) => x)) * reachOf(points.map(({ y }) => y)));
}

const reachOf = (places: readonly number[]): number => Math.max(...places) - Math.min(...places);
