/*
 * Leaves out words that a reader of the page can't see. It first notes, for each text object, the
 * part of the page where it may show and the filled rectangles that come after it. Letters find
 * these through their text object and are gathered into words, and the middle letter of a word
 * decides for all of it.
 */
import { OBJECT, isInvisible, movedBox, objectsOf, pointOf, shownPart } from '../../page-objects';
import type { PageObject } from '../../page-objects';
import { direct, isDrawn, lib, scratch } from '../../pdfium';
import type { Box, Character, PdfPage } from '../../pdfium';
import { withAccents } from './accents';
import { near, runsOf } from '../../area';
import { shownCharacters } from './sign-fonts';
import { WITHOUT_BLANKS } from '../../folded-text';

/** Of a rectangle, which may end where it began. */
const MOST_SIDES = 5;
/** In heights of a line: what is thinner strikes a text through, and hides none of it. */
const STROKE = 0.25;

/** Without words that lie outside the page, are cut off or painted over; one of which half is seen stays whole. */
export function seenLetters(page: PdfPage): Character[] {
  const objects = objectsOf(page);
  const paper = page.box;
  const covers = objects.flatMap((object, at) => (isCover(object) ? [{ box: shownPart(object), at }] : []));
  const places = new Map(
    objects.flatMap((object, at) => {
      if (object.type !== OBJECT.text) return [];
      // The place in the list counts as the order of drawing: only what comes later can paint over
      // a text.
      const isAbove = (cover: (typeof covers)[number]): boolean => cover.at > at && touch(cover.box, object.bounds);
      const above = isInvisible(object.handle) ? [] : covers.filter(isAbove);
      // The page's box replaces the text's own bounds here, so that they don't narrow the part.
      return [[object.handle, { part: shownPart({ ...object, bounds: paper }), above }] as const];
    }),
  );
  return page.withText((text) => {
    // A letter whose object isn't in the map may show anywhere on the page and has nothing above
    // it.
    const placeOf = ({ index }: Character) =>
      places.get(direct.FPDFText_GetTextObject(text, index)) ?? { part: paper, above: [] };
    const isSeen = (letter: Character): boolean => {
      const { part, above } = placeOf(letter);
      const { ink, box } = letter;
      // For a letter box of 6 by 12, a cover thinner than 3 is a stroke and hides nothing.
      const isHidden = above.some((cover) => holds(cover.box, ink) && !isStroke(cover.box, box));
      // An empty part needs its own test: one from 10 to 8 would still “touch” ink from 5 to 12.
      return part[0] < part[2] && part[1] < part[3] && touch(part, ink) && !isHidden;
    };
    // The text of a cell is cut off where that of the next one begins.
    const letters = withAccents(shownCharacters(page)).map((letter, at, all) => {
      const last = all[at - 1];
      if (!last || !isDrawn(letter) || !isDrawn(last)) return letter;
      const { part } = placeOf(last);
      // The letter before juts out of its part, and this one lies outside that part but wholly
      // within its own.
      const isCut =
        !surrounds(part, last.ink) && !surrounds(part, letter.ink) && surrounds(placeOf(letter).part, letter.ink);
      return isCut ? { ...letter, isAfterCut: true } : letter;
    });
    const words = runsOf(
      letters,
      (letter, last) => isDrawn(letter) && isDrawn(last) && !letter.isAfterCut && !WITHOUT_BLANKS.test(letter.text),
    );
    // Blanks stay whatever lies above them; they are never in one run with drawn letters.
    const isThere = (letter?: Character): boolean => !letter || !isDrawn(letter) || isSeen(letter);
    return words.filter((word) => isThere(word[Math.floor(word.length / 2)])).flat();
  });
}

/** A filled rectangle that lets nothing through. */
function isCover(object: PageObject): boolean {
  const { type, handle, bounds, matrix } = object;
  const sides = type === OBJECT.path ? lib.FPDFPath_CountSegments(handle) : Infinity;
  if (sides > MOST_SIDES || isClear(object)) return false;
  // The first four bytes take the fill mode, where 0 is no fill; the other four take the stroke,
  // which isn't read.
  const isFilled = scratch(8, (p) => lib.FPDFPath_GetDrawMode(handle, p, p + 4) && lib.pdfium.getValue(p, 'i32') !== 0);
  // Each point must be at a corner of the bounds, give or take 1. A diamond fails, since its
  // points lie midway along the sides.
  const isCorner = (at: number): boolean => {
    const [x, y] = pointOf(lib.FPDFPath_GetPathSegment(handle, at));
    const [left, bottom] = movedBox([x, y, x, y], matrix);
    const isSide = (value: number, sides: readonly number[]): boolean => sides.some((side) => near(side, value, 1));
    return isSide(left, [bounds[0], bounds[2]]) && isSide(bottom, [bounds[1], bounds[3]]);
  };
  return isFilled && Array.from({ length: sides }, (_, at) => at).every(isCorner);
}

const isClear = ({ handle, form }: PageObject): boolean =>
  lib.FPDFPageObj_HasTransparency(handle) || (!!form && isClear(form));

const touch = (a: Box, b: Box): boolean => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3];

const surrounds = (part: Box, ink: Box): boolean =>
  part[0] <= ink[0] && part[1] <= ink[1] && part[2] >= ink[2] && part[3] >= ink[3];

const isStroke = (cover: Box, line: Box): boolean => Math.min(...sidesOf(cover)) < STROKE * Math.max(...sidesOf(line));

const sidesOf = ([left, bottom, right, top]: Box): [number, number] => [right - left, top - bottom];

/**
 * Compares middles, doubled to save the halving: a cover from 0 to 10 holds ink from 8 to 11 (19 <
 * 20), but not from 8 to 14 (22).
 */
const holds = (cover: Box, [left, bottom, right, top]: Box): boolean =>
  left + right > 2 * cover[0] &&
  left + right < 2 * cover[2] &&
  bottom + top > 2 * cover[1] &&
  bottom + top < 2 * cover[3];
