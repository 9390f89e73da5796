import { lib, readFloats, scratch } from '../pdfium';

interface Strokes {
  /** Without serifs. */
  isPlain: boolean;
  isBold: boolean;
}

/**
 * Letters that are one stroke, the most telling first: which share of their frame they fill at least if they have no
 * serifs, which reach out of a stroke and leave white beside it; and how thick they are at most if they aren't bold, in
 * heights of them.
 */
const STROKES = [
  { letter: 'l', leastFill: 0.8, plain: 0.155, withSerifs: 0.155 },
  { letter: 'i', leastFill: 0.6, plain: 0.145, withSerifs: 0.145 },
  { letter: 'I', leastFill: 0.8, plain: 0.16, withSerifs: 0.21 },
] as const;
const EVEN = 1.5;
/** Letters may be slanted by as much, across for each step up. */
const SLANTS = Array.from({ length: 20 }, (_, step) => step / 50);
const MOVE = 2;

/**
 * What the strokes among a font's letters tell of it; undefined where there are none. Letters of one width have wide
 * serifs, which make their strokes seem thicker.
 */
export function strokesIn(fontOf: (letter: string) => number | undefined, isEven: boolean): Strokes | undefined {
  const found = STROKES.flatMap((stroke) => {
    const font = fontOf(stroke.letter);
    const drawn = font === undefined ? undefined : drawnStroke(font, stroke.letter);
    if (!drawn) return [];
    const isPlain = drawn.fill > stroke.leastFill;
    const most = (isPlain ? stroke.plain : stroke.withSerifs) * (isEven ? EVEN : 1);
    return [{ isPlain, isBold: drawn.thickness > most }];
  });
  return found[0] && { isPlain: found.some(({ isPlain }) => isPlain), isBold: found[0].isBold };
}

/** Undefined where a font only has a picture of the letter. */
function drawnStroke(font: number, letter: string): { thickness: number; fill: number } | undefined {
  const path = lib.FPDFFont_GetGlyphPath(font, letter.codePointAt(0) ?? 0, 1);
  const count = path === 0 ? 0 : lib.FPDFGlyphPath_CountGlyphSegments(path);
  const points = Array.from({ length: Math.max(0, count) }, (_, index) => {
    const segment = lib.FPDFGlyphPath_GetGlyphPathSegment(path, index);
    const [x = 0, y = 0] = scratch(8, (p) => {
      lib.FPDFPathSegment_GetPoint(segment, p, p + 4);
      return readFloats(p, 2);
    });
    return { x, y, isFirst: lib.FPDFPathSegment_GetType(segment) === MOVE };
  });
  const height = reachOf(points.map(({ y }) => y));
  const width = Math.min(...SLANTS.map((slant) => reachOf(points.map(({ x, y }) => x - slant * y))));
  if (!(height > 0 && width > 0)) return undefined;
  const area = areaOf(points);
  return { thickness: area / height ** 2, fill: area / (height * width) };
}

const reachOf = (places: readonly number[]): number => Math.max(...places) - Math.min(...places);

/** Of all figures together; curves count as the lines between their points. */
function areaOf(points: readonly { x: number; y: number; isFirst: boolean }[]): number {
  let [sum, first] = [0, points[0]];
  points.forEach((point, index) => {
    if (point.isFirst) first = point;
    const next = points[index + 1];
    const to = (next && !next.isFirst ? next : first) ?? point;
    sum += point.x * to.y - to.x * point.y;
  });
  return Math.abs(sum) / 2;
}
