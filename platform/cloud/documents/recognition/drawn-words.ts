import { OBJECT } from '../page-objects';
import type { PageObject } from '../page-objects';
import { direct, lib, scratch } from '../pdfium';
import type { Box } from '../pdfium';
import { runsOf } from '../reading/area';

/** Of a rectangle, which may end where it began. */
const MOST_SIDES = 5;
/** In points: how high letters are. */
const [LOWEST, HIGHEST, WHITE] = [3, 80, 4];
/** Fewer shapes in a row are signs, and a word that is one shape has more corners than most drawings. */
const [LEAST_LETTERS, LEAST_CORNERS, LEAST_KINDS] = [4, 40, 3];
const MOVE_TO = 2;

/** Whether a shape may be a letter, and no line or area. */
export const isIntricate = (object: number): boolean =>
  direct.FPDFPageObj_GetType(object) === OBJECT.path && direct.FPDFPath_CountSegments(object) > MOST_SIDES;

/** The words whose letters are shapes, as design programs write them: only a picture tells what they say. */
export function drawnWords(objects: readonly PageObject[]): Box[] {
  const shapes = objects.flatMap((object) => {
    const { type, handle, bounds } = object;
    const [width, height] = sidesOf(bounds);
    const isLetter =
      type === OBJECT.path && Math.max(width, height) > LOWEST && Math.min(width, height) < HIGHEST && isFilled(handle);
    return isLetter ? [{ ...object, corners: lib.FPDFPath_CountSegments(handle) }] : [];
  });
  return runsOf(shapes, isBeside).flatMap((row) => {
    const kinds = new Set(row.map(({ corners }) => corners).filter((corners) => corners > MOST_SIDES));
    const isWord = kinds.size >= LEAST_KINDS || row.some(isWholeWord);
    return isWord ? [surrounding(row.map(({ bounds }) => bounds))] : [];
  });
}

function isWholeWord({ handle, corners }: PageObject & { corners: number }): boolean {
  if (corners < LEAST_CORNERS) return false;
  let figures = 0;
  for (let index = 0; index < corners && figures < LEAST_LETTERS; index += 1)
    if (direct.FPDFPathSegment_GetType(direct.FPDFPath_GetPathSegment(handle, index)) === MOVE_TO) figures += 1;
  return figures >= LEAST_LETTERS;
}

const sidesOf = ([left, bottom, right, top]: Box): [width: number, height: number] => [right - left, top - bottom];

/** No further away than a letter is high, whichever way the row runs. */
function isBeside({ bounds: next }: PageObject, { bounds: last }: PageObject): boolean {
  const [size, other] = [Math.max(...sidesOf(last)), Math.max(...sidesOf(next))];
  if (size > 4 * other || other > 4 * size) return false;
  const room = Math.min(HIGHEST, size);
  return next[0] < last[2] + room && next[2] > last[0] - room && next[1] < last[3] + room && next[3] > last[1] - room;
}

const isFilled = (path: number): boolean =>
  scratch(8, (p) => lib.FPDFPath_GetDrawMode(path, p, p + 4) && lib.pdfium.getValue(p, 'i32') !== 0);

/** With some white around them, as recognition needs it. */
const surrounding = (boxes: readonly Box[]): Box => [
  Math.min(...boxes.map(([left]) => left)) - WHITE,
  Math.min(...boxes.map(([, bottom]) => bottom)) - WHITE,
  Math.max(...boxes.map(([, , right]) => right)) + WHITE,
  Math.max(...boxes.map(([, , , top]) => top)) + WHITE,
];
