/*
 * Draws a small page whose words are parted in several ways, reads it with `PageSearch` and counts
 * the places of each hit.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { withDocument } from '../pdfium';
import { searchFor } from '../reading/search/word-search';
import { PageSearch } from './page-search';

const TEXTS: [text: string, x: number, y: number, size?: number][] = [
  // Two cells that are too narrow for their names, beside each other.
  ...(['Cholmon', 'deley Win', 'terbourne'] as const).map(
    (text, row) => [text, 40, 360 - row * 12] as [string, number, number],
  ),
  ...(['Freuden', 'sprungs'] as const).map((text, row) => [text, 92, 360 - row * 12] as [string, number, number]),
  ['W', 40, 277, 34],
  ['endelgard has signed this', 75, 292],
  ['letter herself.', 75, 279],
  ['The agent Edeltraud', 40, 240],
  ['12', 136, 244, 6],
  ['Wasserhahn wrote the', 146, 240],
  ['article about the', 40, 228],
  ['art of letters.', 40, 216],
];

it('finds words that lines, a large initial or the number of a note part, but none that two others only seem to hold', async () => {
  const drawing = await PDFDocument.create();
  const page = drawing.addPage([400, 400]);
  for (const [text, x, y, size = 10] of TEXTS) page.drawText(text, { x, y, size });
  const bytes = await drawing.save();
  const placesOf = withDocument(bytes, (document) => {
    const found = document.page(0, (shown) => new PageSearch().read(shown, 0));
    // Called after `withDocument` has returned, so `read` must have gathered beforehand what a
    // search needs.
    return (word: string) => found(searchFor([word])).map(({ places }) => places);
  });
  const words = ['Cholmondeley Winterbourne', 'Freudensprung', 'Wendelgard', 'heart'];
  // One hit each with a place per line, and none for “heart”: in “the / article” letters touch it
  // on both sides, so its 5 letters fall short of 12, and in “the / art of” on one side, short of
  // 6. The single “s” behind “Freudensprung” counts as an ending.
  expect(words.map((word) => placesOf(word).map(({ length }) => length))).toEqual([[3], [2], [2], []]);
  // One place or two, as the system's fonts have it, but all of the name.
  const [name = []] = placesOf('Edeltraud Wasserhahn');
  // Adds up the widths of the places, however many there are.
  expect(name.reduce((sum, { boundingBox }) => sum + boundingBox[2], 0)).toBeGreaterThan(100);
});
