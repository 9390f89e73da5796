import { OBJECT, handlesOf, isInvisible, objectsOf } from '../page-objects';
import type { PageObject } from '../page-objects';
import { lib } from '../pdfium';
import type { Box, Character, PdfPage } from '../pdfium';
import { drawnWords, isIntricate } from './drawn-words';
import { mayBeUnreadable, unreadableWords } from './unreadable-words';

const FEW_LETTERS = 10;
/** What a stamp, a page number or a case number may have. */
const SOME_LETTERS = 150;
/** In points: smaller pictures hold no name that anybody could read. */
const MIN_WIDTH = 25;
const MIN_HEIGHT = 7;
/** In points: as far as a word may have slipped. */
const AROUND = 60;

/**
 * The places of a page whose text only its picture tells. A scan is a place as large as the page; `everything` adds
 * pictures on pages with text, words drawn as shapes, and text whose font doesn't say what its letters are.
 */
export function unreadPlaces(page: PdfPage, everything = false): Box[] {
  if (isPlainText(page, everything)) return [];
  const letters = lettersOf(page);
  const objects = objectsOf(page);
  if (isScan(page.box, letters, objects)) return [page.box];
  if (!everything) return [];
  const images = objects.filter(({ type }) => type === OBJECT.image).map(({ bounds }) => bounds);
  return [
    ...images.map((bounds) => cut(bounds, page.box)).filter(isLegible),
    ...drawnWords(objects),
    ...unreadableWords(page, letters).flatMap((word) => word.map(({ box }) => box)),
  ];
}

const isLegible = ([left, bottom, right, top]: Box): boolean => right - left > MIN_WIDTH && top - bottom > MIN_HEIGHT;

/** The parts of these places that lie around others. */
export const placesNear = (places: readonly Box[], others: readonly Box[]): Box[] =>
  others.flatMap(([left, bottom, right, top]) => {
    const room: Box = [left - AROUND, bottom - AROUND, right + AROUND, top + AROUND];
    return places.map((place) => cut(place, room)).filter(isLegible);
  });

/** A quick check for the usual page: looking at each of its letters would take as long as reading them. */
function isPlainText(page: PdfPage, everything: boolean): boolean {
  const count = lib.FPDFPage_CountObjects(page.handle);
  for (const object of handlesOf(count, (index) => lib.FPDFPage_GetObject(page.handle, index))) {
    const isPicture = lib.FPDFPageObj_GetType(object) === OBJECT.image;
    if (isPicture || (everything && isIntricate(object))) return false;
  }
  return page.withText((text) => lib.FPDFText_CountChars(text) >= SOME_LETTERS && !mayBeUnreadable(text));
}

/** The page has drawings and hardly any letters, or a picture that covers most of it and holds no more than a stamp. */
function isScan(page: Box, letters: readonly Character[], objects: readonly PageObject[]): boolean {
  if (letters.length < FEW_LETTERS) return objects.length > 0;
  return objects.some((object) => coversPage(object, page) && countIn(object.bounds, letters) < SOME_LETTERS);
}

const coversPage = ({ type, bounds }: PageObject, page: Box): boolean =>
  type === OBJECT.image && areaOf(bounds) > 0.5 * areaOf(page);

/** The letters on pictures of whole pages, which say what these show. */
export function lettersOnScans(page: PdfPage, letters: readonly Character[]): Character[] {
  const scans = objectsOf(page).filter((object) => coversPage(object, page.box));
  return letters.filter((letter) => scans.some(({ bounds }) => countIn(bounds, [letter]) > 0));
}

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

const countIn = ([left, bottom, right, top]: Box, letters: readonly Character[]): number =>
  letters.filter(({ box: [x0, y0, x1, y1] }) => {
    const x = (x0 + x1) / 2;
    const y = (y0 + y1) / 2;
    return x > left && x < right && y > bottom && y < top;
  }).length;

const cut = (a: Box, b: Box): Box => [
  Math.max(a[0], b[0]),
  Math.max(a[1], b[1]),
  Math.min(a[2], b[2]),
  Math.min(a[3], b[3]),
];

const areaOf = ([left, bottom, right, top]: Box): number => (right - left) * (top - bottom);
