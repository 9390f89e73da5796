import * as z from 'zod';
import { DocumentError } from '../methods/method';
import { isDrawn } from '../pdfium';
import type { Box, Character, PdfDocument } from '../pdfium';
import { isLineEndHyphen } from '../reading/letter-boxes';
import { isBesidePages, textAt, textsBesidePages } from './beside-pages';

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

export interface RedactionPlan {
  regions: Regions;
  /** The text under each box. */
  phrases: string[];
}

export function planRedactions(document: PdfDocument, places: Redactions): RedactionPlan {
  const regions = new Map<number, Box[]>();
  const beside = places.filter(isBesidePages);
  const redactions = places.filter((place) => !beside.includes(place));
  const texts = beside.length > 0 ? textsBesidePages(document) : [];
  const phrases = beside.map(({ boundingBox }) => textAt(texts, boundingBox));
  for (const pageIndex of new Set(redactions.map((entry) => entry.pageIndex))) {
    if (pageIndex >= document.pageCount) {
      const detail = `There is no page ${pageIndex + 1} to redact; the document has ${document.pageCount}.`;
      throw new DocumentError('InvalidPages', detail);
    }
    document.page(pageIndex, (page) => {
      const entries = redactions.filter((entry) => entry.pageIndex === pageIndex);
      const boxes = entries.map(({ boundingBox }) => toPageSpace(page.box, boundingBox));
      regions.set(pageIndex, boxes);
      const characters = page.characters();
      for (const box of boxes) phrases.push(...phrasesIn(characters, [box]));
      // A word may lie in several boxes, as one that goes on in the next line does.
      const unbroken = characters.filter(({ text }) => !isLineEndHyphen(text));
      if (boxes.length > 1) phrases.push(...phrasesIn(unbroken, boxes));
    });
  }
  return { regions, phrases };
}

function toPageSpace([left, , , top]: Box, [x, y, width, height]: readonly [number, number, number, number]): Box {
  const [x0, x1] = [left + Math.min(x, x + width), left + Math.max(x, x + width)];
  return [x0, top - Math.max(y, y + height), x1, top - Math.min(y, y + height)];
}

/** Neighbouring words of a line that lie in the boxes, and by themselves the parts of those that they cut. */
function phrasesIn(characters: readonly Character[], boxes: readonly Box[]): string[] {
  const phrases: string[] = [];
  for (const line of splitAt(characters, ({ text }) => /[\r\n]/.test(text))) {
    let whole: string[] = [];
    for (const word of splitAt(line, ({ text }) => !text.trim())) {
      const hidden = word.filter((character) => boxes.some((box) => hides(box, character)));
      const text = hidden.map((character) => character.text).join('');
      if (hidden.length === word.length) whole.push(text);
      else {
        phrases.push(whole.join(' '), text);
        whole = [];
      }
    }
    phrases.push(whole.join(' '));
  }
  return phrases.filter(Boolean);
}

function splitAt<T>(items: readonly T[], isEnd: (item: T) => boolean): T[][] {
  const parts: T[][] = [[]];
  for (const item of items) {
    if (isEnd(item)) parts.push([]);
    else parts.at(-1)?.push(item);
  }
  return parts.filter((part) => part.length > 0);
}

/** Whether a letter lies in the box, and doesn't just reach into it from the next line. */
export function hides(box: Box, character: Character): boolean {
  // Some fonts declare a letter that they draw to be a blank.
  const isLetter = character.text.trim() !== '' || isDrawn(character);
  return isLetter && !character.invented && touches(coreOf(character), box);
}

/** The middle of what is drawn of a letter; recognised text draws nothing, and has its line's height. */
export function coreOf(character: Character): Box {
  const [left, bottom, right, top] = isDrawn(character) ? character.ink : character.box;
  const [x, y] = [(right - left) * 0.2, (top - bottom) * 0.3];
  return [left + x, bottom + y, right - x, top - y];
}

export const touches = (a: Box, b: Box): boolean => a[0] < b[2] && a[2] > b[0] && a[1] < b[3] && a[3] > b[1];
