import * as z from 'zod';
import { DocumentError } from '../method';
import { isDrawn, isLineEndHyphen } from '../pdfium';
import type { Box, Character, PdfDocument } from '../pdfium';
import { isSpelled } from './spelled-words';

/** Stand for a letter beside the boxes, and for a hyphen at the end of a line. */
const OTHER = '\uFFFF';
const HYPHEN = '\u00AD';
const WRAP = /\u00AD\s*/g;
/** A word that lies in a box in part is no part of the phrase beside it. */
const BESIDE_CUT_WORD = /[^\S\r\n](?=[^\s\uFFFF]+\uFFFF)|(?<=\uFFFF[^\s\uFFFF]+)[^\S\r\n]/g;
const END = /[\uFFFF\r\n]+/;

export const REDACTIONS = z
  .array(
    z.strictObject({
      pageIndex: z.int().min(0),
      /** Points from the upper left corner of the page as it was before any turning. */
      boundingBox: z.tuple([z.number(), z.number(), z.number(), z.number()]),
    }),
  )
  .min(1);

export type Redactions = z.output<typeof REDACTIONS>;

/** What has to go, by page, in the page's own space. */
export type Regions = ReadonlyMap<number, readonly Box[]>;

export function regionsOf(document: PdfDocument, places: Redactions): Regions {
  const regions = new Map<number, Box[]>();
  const redactions = places.filter((place) => !isSpelled(place));
  for (const pageIndex of new Set(redactions.map((entry) => entry.pageIndex))) {
    if (pageIndex >= document.pageCount) {
      const detail = `There is no page ${pageIndex + 1} to redact; the document has ${document.pageCount}.`;
      throw new DocumentError('InvalidPages', detail);
    }
    const entries = redactions.filter((entry) => entry.pageIndex === pageIndex);
    const whole = document.page(pageIndex, (page) => page.box);
    const boxes = entries.map(({ boundingBox }) => toPageSpace(whole, boundingBox));
    regions.set(pageIndex, boxes);
  }
  return regions;
}

/** What stands in these boxes of a page: in each of them, and in all together, where a word may go on. */
export const phrasesBelow = (characters: readonly Character[], boxes: readonly Box[]): string[] =>
  [...boxes.map((box) => [box]), boxes].flatMap((places) =>
    characters
      .map((character) => {
        if (isLineEndHyphen(character.text)) return HYPHEN;
        return !character.text.trim() || places.some((box) => hides(box, character)) ? character.text : OTHER;
      })
      .join('')
      .replace(WRAP, '')
      .replace(BESIDE_CUT_WORD, OTHER)
      .split(END)
      .filter((phrase) => phrase.trim()),
  );

function toPageSpace([left, , , top]: Box, [x, y, width, height]: readonly [number, number, number, number]): Box {
  const x0 = left + Math.min(x, x + width);
  const x1 = left + Math.max(x, x + width);
  return [x0, top - Math.max(y, y + height), x1, top - Math.min(y, y + height)];
}

/** Whether a letter lies in the box, and doesn't just reach into it from the next line. */
export function hides(box: Box, character: Character): boolean {
  // Some fonts declare a letter that they draw to be a blank, and others give their blank no meaning.
  const isLetter = /[^\s\p{C}]/u.test(character.text) || isDrawn(character);
  return isLetter && !character.invented && touches(coreOf(character), box);
}

/** The middle of what is drawn of a letter; recognised text draws nothing, and has its line's height. */
export function coreOf(character: Character): Box {
  const [left, bottom, right, top] = isDrawn(character) ? character.ink : character.box;
  const x = (right - left) * 0.2;
  const y = (top - bottom) * 0.3;
  return [left + x, bottom + y, right - x, top - y];
}

export const touches = (a: Box, b: Box): boolean => a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1];
