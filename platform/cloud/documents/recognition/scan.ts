import { MAX_OBJECTS, OBJECT, handlesOf, isInvisible, objectsOf, pointOf } from '../page-objects';
import type { PageObject } from '../page-objects';
import { direct, lib } from '../pdfium';
import type { Box, Character, PdfPage } from '../pdfium';
import { mayBeUnreadable, unreadableWords } from './unreadable-words';

const FEW_LETTERS = 10;
/** What a stamp, a page number or a case number may have. */
const SOME_LETTERS = 150;
/** In points: smaller things hold no name that anybody could read. */
const MIN_WIDTH = 25;
const MIN_HEIGHT = 7;
/** In points: as far as a word may have slipped. */
const AROUND = 60;
/** In points: recognition needs some white around letters. */
const WHITE = 4;
/** Of a rectangle, which may end where it began. */
const MOST_SIDES = 5;
/** In points: lines of tables are longer. */
const LONGEST_STROKE = 20;
/** So many dots across and down a page tell how much of it pictures cover. */
const DOTS = 20;

/**
 * The places of a page whose text only its picture tells. A scan is a place as large as the page; `everything` adds what surrounds
 * all that isn't text, a line or a ground, since anything else may show words.
 */
export function unreadPlaces(page: PdfPage, everything = false): Box[] {
  if (isPlainText(page, everything)) return [];
  const letters = lettersOf(page);
  const objects = objectsOf(page);
  if (isScan(page.box, letters, objects)) return [page.box];
  if (!everything) return [];
  if (objects.length === MAX_OBJECTS) return [page.box];
  const drawn = objects.filter((object) => !isPlain(object.handle) || isStroke(object)).map(({ bounds }) => bounds);
  const unreadable = unreadableWords(page, letters).flatMap((word) => word.map(({ box }) => box));
  return [cut(surrounding([...drawn, ...unreadable]), page.box)].filter(isLegible);
}

const isLegible = ([left, bottom, right, top]: Box): boolean => right - left > MIN_WIDTH && top - bottom > MIN_HEIGHT;

function surrounding(boxes: readonly Box[]): Box {
  const whole: Box = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [left, bottom, right, top] of boxes) {
    whole[0] = Math.min(whole[0], left - WHITE);
    whole[1] = Math.min(whole[1], bottom - WHITE);
    whole[2] = Math.max(whole[2], right + WHITE);
    whole[3] = Math.max(whole[3], top + WHITE);
  }
  return whole;
}

/** The parts of these places that lie around others. */
export const placesNear = (places: readonly Box[], others: readonly Box[]): Box[] =>
  others.flatMap(([left, bottom, right, top]) => {
    const room: Box = [left - AROUND, bottom - AROUND, right + AROUND, top + AROUND];
    return places.map((place) => cut(place, room)).filter(isLegible);
  });

/** A quick check for the usual page: looking at each of its letters would take as long as reading them. */
function isPlainText(page: PdfPage, everything: boolean): boolean {
  const count = lib.FPDFPage_CountObjects(page.handle);
  let seen = 0;
  for (const object of handlesOf(count, (index) => lib.FPDFPage_GetObject(page.handle, index))) {
    seen += 1;
    const isPicture = direct.FPDFPageObj_GetType(object) === OBJECT.image;
    if (isPicture || (everything && (seen === MAX_OBJECTS || !isPlain(object)))) return false;
  }
  return page.withText((text) => lib.FPDFText_CountChars(text) >= SOME_LETTERS && !mayBeUnreadable(text));
}

/** Whether it is text, a line or a ground: no side of these runs aslant. What a form holds is looked at for itself. */
function isPlain(object: number): boolean {
  const type = direct.FPDFPageObj_GetType(object);
  if (type !== OBJECT.path) return type !== OBJECT.image;
  const count = direct.FPDFPath_CountSegments(object);
  if (count > MOST_SIDES) return false;
  const points = Array.from({ length: count }, (_, index) => pointOf(direct.FPDFPath_GetPathSegment(object, index)));
  return points.every(([x, y], index) => {
    const [lastX, lastY] = points[index - 1] ?? [x, y];
    return x === lastX || y === lastY;
  });
}

/** Beside what runs aslant, a short line may be a part of a letter as well. */
const isStroke = ({ type, bounds: [left, bottom, right, top] }: PageObject): boolean =>
  type === OBJECT.path && Math.max(right - left, top - bottom) < LONGEST_STROKE;

/** The page has drawings and hardly any letters, or pictures that cover most of it and hold no more than a stamp. */
function isScan(page: Box, letters: readonly Character[], objects: readonly PageObject[]): boolean {
  if (letters.length < FEW_LETTERS) return objects.length > 0;
  const scans = scansIn(page, objects);
  return scans.length > 0 && lettersOn(scans, letters).length < SOME_LETTERS;
}

/** The pictures that cover most of the page together: many scanners store it in strips. */
function scansIn([left, bottom, right, top]: Box, objects: readonly PageObject[]): Box[] {
  const pictures = objects.filter(({ type }) => type === OBJECT.image).map(({ bounds }) => bounds);
  let covered = 0;
  for (let dot = 0; dot < DOTS * DOTS; dot += 1) {
    const x = left + ((right - left) * ((dot % DOTS) + 0.5)) / DOTS;
    const y = bottom + ((top - bottom) * (Math.floor(dot / DOTS) + 0.5)) / DOTS;
    if (pictures.some((picture) => isIn(picture, x, y))) covered += 1;
  }
  return covered > (DOTS * DOTS) / 2 ? pictures : [];
}

/** The letters on pictures of whole pages, which say what these show. */
export const lettersOnScans = (page: PdfPage, letters: readonly Character[]): Character[] =>
  lettersOn(scansIn(page.box, objectsOf(page)), letters);

export const lettersOf = (page: PdfPage): Character[] =>
  page.characters().filter(({ text, invented }) => !invented && text.trim());

/**
 * The letters that needn't be recognised, since their meaning is known. Invisible ones come from an earlier recognition:
 * whoever looks for everything can't trust them.
 */
export function readableLetters(page: PdfPage, everything: boolean): Character[] {
  const letters = lettersOf(page);
  const unreadable = new Set([
    ...unreadableWords(page, letters).flat(),
    ...(everything ? invisibleLetters(page, letters) : []),
  ]);
  return letters.filter((letter) => !unreadable.has(letter));
}

const invisibleLetters = (page: PdfPage, letters: readonly Character[]): Character[] =>
  page.withText((text) => letters.filter(({ index }) => isInvisible(lib.FPDFText_GetTextObject(text, index))));

const lettersOn = (pictures: readonly Box[], letters: readonly Character[]): Character[] =>
  letters.filter(({ box: [left, bottom, right, top] }) =>
    pictures.some((picture) => isIn(picture, (left + right) / 2, (bottom + top) / 2)),
  );

const isIn = ([left, bottom, right, top]: Box, x: number, y: number): boolean =>
  x > left && x < right && y > bottom && y < top;

const cut = (a: Box, b: Box): Box => [
  Math.max(a[0], b[0]),
  Math.max(a[1], b[1]),
  Math.min(a[2], b[2]),
  Math.min(a[3], b[3]),
];
