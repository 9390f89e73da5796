import { direct, lib, readFloats, scratch } from '../pdfium';

interface Strokes {
  /** Without serifs. */
  isPlain: boolean;
  isBold: boolean;
  isSlanted: boolean;
}

/**
 * Letters that are one stroke, the most telling first: which share of their frame they fill at least if they have no
 * serifs, which reach out of a stroke and leave white beside it; and how thick they are at most if they aren't bold, in
 * heights of them.
 */
const STROKES = {
  l: { leastFill: 0.8, plain: 0.155, withSerifs: 0.155 },
  i: { leastFill: 0.6, plain: 0.145, withSerifs: 0.145 },
  I: { leastFill: 0.8, plain: 0.16, withSerifs: 0.21 },
} as const;
/** Letters may lean as much, across for each step up; those that lean less are upright. */
const [SLANTS, UPRIGHT] = [Array.from({ length: 20 }, (_, step) => step / 50), 0.05];
const MOVE = 2;

/** What the strokes among a font's letters tell of it; undefined where there are none. */
export function strokesIn(fontOf: (letter: string) => number | undefined): Strokes | undefined {
  const found = (['l', 'i', 'I'] as const).flatMap((letter) => {
    const font = fontOf(letter);
    const drawn = font === undefined ? undefined : drawnStroke(font, letter);
    if (!drawn) return [];
    const kind = letter === 'i' && drawn.figures === 1 ? 'I' : letter;
    const { leastFill, plain, withSerifs } = STROKES[kind];
    const isPlain = drawn.fill > leastFill;
    const isBold = drawn.thickness > (isPlain ? plain : withSerifs);
    return [{ isPlain, isBold, isSlanted: kind !== 'i' && drawn.slant > UPRIGHT }];
  });
  return (
    found[0] && {
      isPlain: found.some(({ isPlain }) => isPlain),
      isBold: found[0].isBold,
      isSlanted: found.some(({ isSlanted }) => isSlanted),
    }
  );
}

interface Stroke {
  /** In heights of the letter. */
  thickness: number;
  /** The share of its frame that it fills. */
  fill: number;
  slant: number;
  figures: number;
}

/** In letter sizes, without the white beside it; undefined where a font only has a picture of the letter. */
export function drawnSides(font: number, letter: string): [width: number, height: number] | undefined {
  const points = pointsOf(font, letter);
  return points.length === 0 ? undefined : [reachOf(points.map(({ x }) => x)), reachOf(points.map(({ y }) => y))];
}

/** Whether a font has one drawing for both, such as a capital that it also calls a small letter. */
export function isSameDrawing(font: number, a: string, b: string): boolean {
  const [one, other] = [pointsOf(font, a), pointsOf(font, b)];
  return (
    one.length > 0 &&
    one.length === other.length &&
    one.every(({ x, y }, index) => x === other[index]?.x && y === other[index].y)
  );
}

/** How many lines a font draws in place of a letter, each as wide as its room: some programs type rules with them. */
export function linesFor(font: number, letter: string): number {
  const points = pointsOf(font, letter);
  const [xs, ys] = [new Set(points.map(({ x }) => x)), new Set(points.map(({ y }) => y))];
  const lines = points.filter(({ isFirst }) => isFirst).length;
  const isRuled = lines > 0 && xs.size === 2 && ys.size === 2 * lines;
  return isRuled && reachOf([...xs]) > 0.99 * widthIn(font, letter) && reachOf([...ys]) < reachOf([...xs]) / 2
    ? lines
    : 0;
}

interface Point {
  x: number;
  y: number;
  isFirst: boolean;
}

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

function drawnStroke(font: number, letter: string): Stroke | undefined {
  const points = pointsOf(font, letter);
  const height = reachOf(points.map(({ y }) => y));
  const frames = SLANTS.map((slant) => ({ slant, width: reachOf(points.map(({ x, y }) => x - slant * y)) }));
  const { slant, width } = frames.reduce((best, frame) => (frame.width < 0.999 * best.width ? frame : best));
  if (!(height > 0 && width > 0)) return undefined;
  const area = areaOf(points);
  const figures = points.filter(({ isFirst }) => isFirst).length;
  return { thickness: area / height ** 2, fill: area / (height * width), slant, figures };
}

const reachOf = (places: readonly number[]): number => Math.max(...places) - Math.min(...places);

/** Of all figures together; curves count as the lines between their points. */
function areaOf(points: readonly Point[]): number {
  let [sum, first] = [0, points[0]];
  points.forEach((point, index) => {
    if (point.isFirst) first = point;
    const next = points[index + 1];
    const to = (next && !next.isFirst ? next : first) ?? point;
    sum += point.x * to.y - to.x * point.y;
  });
  return Math.abs(sum) / 2;
}

/** The room that a letter takes, in letter sizes. */
export const widthIn = (font: number, letter: string): number =>
  scratch(4, (p) =>
    lib.FPDFFont_GetGlyphWidth(font, letter.codePointAt(0) ?? 0, 1, p) ? (readFloats(p, 1)[0] ?? 0) : 0,
  );
