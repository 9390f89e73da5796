import { OBJECT } from '../page-objects';
import type { PageObject } from '../page-objects';
import { direct, lib, scratch } from '../pdfium';
import type { Box } from '../pdfium';
import { runsOf } from '../area';

/** Of a rectangle, which may end where it began. */
const MOST_SIDES = 5;
/** In points: how high letters are. */
const LOWEST = 3;
const HIGHEST = 80;
const WHITE = 4;
/** Fewer shapes in a row are signs, and a word that is one shape has more corners than most drawings. */
const LEAST_LETTERS = 4;
const LEAST_CORNERS = 40;
const LEAST_KINDS = 3;
/** Of the larger letter, how far another one reaches into it. */
const MOST_OVERLAP = 0.3;
/** Of the larger letter, by how much round ones reach over the line that others end on. */
const MOST_REACH = 0.04;
const MOVE_TO = 2;

interface Shape extends Pick<PageObject, 'handle' | 'bounds'> {
  color: string;
  corners: number;
}

/** Whether a shape may be a letter, and no line or area. */
export const isIntricate = (object: number): boolean =>
  direct.FPDFPageObj_GetType(object) === OBJECT.path && direct.FPDFPath_CountSegments(object) > MOST_SIDES;

/** The words whose letters are shapes, as design programs write them: only a picture tells what they say. */
export function drawnWords(objects: readonly PageObject[]): Box[] {
  const shapes = objects.flatMap(({ type, handle, bounds }): Shape[] => {
    const [width, height] = sidesOf(bounds);
    const isLetter = type === OBJECT.path && Math.max(width, height) > LOWEST && Math.min(width, height) < HIGHEST;
    const color = isLetter ? colorOf(handle) : undefined;
    return color === undefined ? [] : [{ handle, bounds, color, corners: lib.FPDFPath_CountSegments(handle) }];
  });
  return runsOf(shapes, isBeside).flatMap((row) => {
    const kinds = new Set(row.map(({ corners }) => corners).filter((corners) => corners > MOST_SIDES));
    const isWord = (kinds.size >= LEAST_KINDS && isLine(row)) || row.some(isWholeWord);
    return isWord ? [surrounding(row.map(({ bounds }) => bounds))] : [];
  });
}

/**
 * Most letters end where the one before them does, below or above, whichever way the line runs; the parts of a drawing
 * end anywhere. Recognition reads no letters that stand askew or in a circle.
 */
function isLine(row: readonly Shape[]): boolean {
  const inStep = (sides: readonly (0 | 1 | 2 | 3)[]): number =>
    row.filter(({ bounds }, at) => {
      const last = row[at - 1]?.bounds;
      const reach = last ? MOST_REACH * Math.max(...sidesOf(bounds), ...sidesOf(last)) : 0;
      return last && sides.some((side) => Math.abs(bounds[side] - last[side]) < reach);
    }).length;
  return Math.max(inStep([0, 2]), inStep([1, 3])) > (row.length - 1) / 2;
}

function isWholeWord({ handle, bounds, corners }: Shape): boolean {
  if (corners < LEAST_CORNERS || Math.min(...sidesOf(bounds)) < LOWEST) return false;
  let figures = 0;
  for (let index = 0; index < corners && figures < LEAST_LETTERS; index += 1)
    if (direct.FPDFPathSegment_GetType(direct.FPDFPath_GetPathSegment(handle, index)) === MOVE_TO) figures += 1;
  return figures >= LEAST_LETTERS;
}

const sidesOf = ([left, bottom, right, top]: Box): [width: number, height: number] => [right - left, top - bottom];

/** Letters of a word have one color, hardly overlap, and stand no further apart than they are high. */
function isBeside({ bounds: next, color }: Shape, last: Shape): boolean {
  const size = Math.max(...sidesOf(last.bounds));
  const other = Math.max(...sidesOf(next));
  if (color !== last.color || size > 4 * other || other > 4 * size) return false;
  const [width, height] = sidesOf([
    Math.max(next[0], last.bounds[0]),
    Math.max(next[1], last.bounds[1]),
    Math.min(next[2], last.bounds[2]),
    Math.min(next[3], last.bounds[3]),
  ]);
  return Math.min(width, height) > -size && Math.min(width, height) < MOST_OVERLAP * size;
}

/** Undefined where the shape isn't filled. */
const colorOf = (path: number): string | undefined =>
  scratch(16, (p) => {
    if (!lib.FPDFPath_GetDrawMode(path, p, p + 4) || lib.pdfium.getValue(p, 'i32') === 0) return undefined;
    lib.FPDFPageObj_GetFillColor(path, p, p + 4, p + 8, p + 12);
    return [0, 4, 8].map((at) => lib.pdfium.getValue(p + at, 'i32')).join(' ');
  });

/** With some white around them, as recognition needs it. */
const surrounding = (boxes: readonly Box[]): Box => [
  Math.min(...boxes.map(([left]) => left)) - WHITE,
  Math.min(...boxes.map(([, bottom]) => bottom)) - WHITE,
  Math.max(...boxes.map(([, , right]) => right)) + WHITE,
  Math.max(...boxes.map(([, , , top]) => top)) + WHITE,
];
