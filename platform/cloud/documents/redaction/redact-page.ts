import { OBJECT, objectsOf } from '../page-objects';
import type { PageObject } from '../page-objects';
import { lib, scratch } from '../pdfium';
import type { Box, PdfPage, Picture } from '../pdfium';
import { cutOffBeside } from './cut-off-letters';
import { coreOf, hides, touches } from './regions';

/** What is read aloud or copied instead of what is shown, or repeats it for the program that wrote it. */
const SPOKEN = ['ActualText', 'Alt', 'E', 'Contents'];
/** Enough to see whether something is gone. */
export const CHECK_DPI = 60;
/** Pixels in a row and a column that are compared as one, since the two pages may be smoothed differently. */
const CELL = 8;
const MAX_DIFFERENCE = 24;
/** A rectangle with rounded corners has nine. */
const MAX_PLAIN_SEGMENTS = 12;
/** Objects wait at this distance, beyond the largest page; further away their places lose precision. */
const ELSEWHERE = 20_000;
const NOWHERE: Box = [0, 0, 0, 0];
/** Four corners of two numbers. */
const QUAD_BYTES = 32;

/** Takes letters, pixels and drawings out of the boxes and paints them black. */
export function redactPage(page: PdfPage, boxes: readonly Box[]): boolean {
  for (const { handle, bounds } of objectsOf(page)) if (boxes.some((box) => touches(bounds, box))) silence(handle);
  const cutOff = cutOffBeside(page, boxes);
  const cutTexts = new Set(cutOff.map(({ object }) => object));
  const areCut = (parts: readonly PageObject[]): boolean => parts.some(({ handle }) => cutTexts.has(handle));
  if (cutOff.length > 0)
    redactAmong(
      page,
      cutOff.map(({ character }) => coreOf(character)),
      false,
      areCut,
    );
  // The library takes all that a box touches, down to the tail of a letter in the line above. So text goes letter by
  // letter, and the rest without it.
  const letters = page.characters().filter((character) => boxes.some((box) => hides(box, character)));
  if (letters.length > 0) redactAmong(page, letters.map(coreOf), false, (parts) => parts.some(isText));
  redactAmong(page, boxes, true, (parts) => !parts.every((part) => isHarmless(part, boxes)));
  return lib.FPDFPage_GenerateContent(page.handle);
}

/** Takes out what merged annotations draw out of sight, such as the end of a long text in a field. */
export function removeUnseen(page: PdfPage): void {
  const letters = page.unseenCharacters().filter(({ text, invented }) => text.trim() && !invented);
  if (letters.length === 0) return;
  redactAmong(page, letters.map(coreOf), false, (parts) => parts.some(({ handle }) => page.isMerged(handle)));
}

const isText = ({ type }: PageObject): boolean => type === OBJECT.text;

/**
 * Text that reaches out of the boxes, since its hidden letters are gone, and lines and plain areas that do, such as the
 * colored row of a table: no letter is so simple.
 */
function isHarmless({ type, handle, bounds }: PageObject, boxes: readonly Box[]): boolean {
  if (type === OBJECT.form) return true;
  if (boxes.some((box) => contains(box, bounds))) return false;
  return type === OBJECT.text || (type === OBJECT.path && lib.FPDFPath_CountSegments(handle) <= MAX_PLAIN_SEGMENTS);
}

const contains = (outer: Box, inner: Box): boolean =>
  inner[0] >= outer[0] && inner[1] >= outer[1] && inner[2] <= outer[2] && inner[3] <= outer[3];

/** What `isMeant` doesn't choose among the page's objects waits elsewhere; a form is chosen with all its parts. */
function redactAmong(
  page: PdfPage,
  places: readonly Box[],
  paintBlack: boolean,
  isMeant: (parts: readonly PageObject[]) => boolean,
): void {
  const units: PageObject[][] = [];
  for (const object of objectsOf(page)) {
    if (object.depth === 0) units.push([object]);
    else units.at(-1)?.push(object);
  }
  const waiting = units.flatMap((parts) => {
    const [{ handle, bounds } = { handle: 0, bounds: NOWHERE }] = parts;
    return places.some((place) => touches(bounds, place)) && !isMeant(parts) ? [handle] : [];
  });
  for (const object of waiting) lib.FPDFPageObj_Transform(object, 1, 0, 0, 1, ELSEWHERE, 0);
  scratch(QUAD_BYTES * places.length, (quads) => {
    places.forEach(([left, bottom, right, top], index) => {
      const corners = [left, top, right, top, left, bottom, right, bottom];
      corners.forEach((value, at) => lib.pdfium.setValue(quads + index * QUAD_BYTES + at * 4, value, 'float'));
    });
    const inForms = true;
    lib.EPDFText_RedactInQuads(page.handle, quads, places.length, inForms, paintBlack);
  });
  for (const object of waiting) lib.FPDFPageObj_Transform(object, 1, 0, 0, 1, -ELSEWHERE, 0);
}

/** Removes the text that stands for an object, of which a part may stay. */
function silence(object: number): void {
  for (let index = lib.FPDFPageObj_CountMarks(object) - 1; index >= 0; index -= 1) {
    const mark = lib.FPDFPageObj_GetMark(object, index);
    for (const key of SPOKEN) lib.FPDFPageObjMark_RemoveParam(object, mark, key);
  }
}

export const holdsLetters = (page: PdfPage, boxes: readonly Box[]): boolean =>
  page.characters().some((character) => boxes.some((box) => hides(box, character)));

/** Whether anything but letters reaches into the boxes. */
export const holdsPainted = (page: PdfPage, boxes: readonly Box[]): boolean =>
  objectsOf(page).some(({ type, bounds }) => type !== OBJECT.text && boxes.some((box) => touches(bounds, box)));

/** Whether the page looks different anywhere but in its boxes. */
export function looksDifferent(before: Picture, after: Picture, page: PdfPage, boxes: readonly Box[]): boolean {
  const hidden = boxes.map((box) => pixelsOf(page, box, before));
  for (let y = 0; y + CELL <= before.height; y += CELL) {
    for (let x = 0; x + CELL <= before.width; x += CELL) {
      const cell: Box = [x, y, x + CELL, y + CELL];
      if (hidden.some((box) => touches(cell, box))) continue;
      if (Math.abs(brightnessOf(before, x, y) - brightnessOf(after, x, y)) > MAX_DIFFERENCE) return true;
    }
  }
  return false;
}

function pixelsOf(page: PdfPage, [left, bottom, right, top]: Box, { width, height }: Picture): Box {
  const [a = 0, b = 0, c = 0, d = 0] = scratch(8, (p) =>
    [
      [left, bottom],
      [right, top],
    ].flatMap(([x = 0, y = 0]) => {
      lib.FPDF_PageToDevice(page.handle, 0, 0, width, height, 0, x, y, p, p + 4);
      return [0, 4].map((offset) => lib.pdfium.getValue(p + offset, 'i32'));
    }),
  );
  return [Math.min(a, c) - 3, Math.min(b, d) - 3, Math.max(a, c) + 3, Math.max(b, d) + 3];
}

function brightnessOf({ data, stride, channels }: Picture, left: number, top: number): number {
  let sum = 0;
  for (let y = top; y < top + CELL; y += 1) {
    for (let x = left; x < left + CELL; x += 1) {
      const at = y * stride + x * channels;
      sum += (data[at] ?? 0) + (data[at + 1] ?? 0) + (data[at + 2] ?? 0);
    }
  }
  return sum / (3 * CELL * CELL);
}
