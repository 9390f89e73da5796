/*
 * Writes a small PDF of filled zigzag shapes, opens it again, and counts the words that drawnWords
 * finds among the page's objects.
 */
import { PDFDocument, grayscale } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { objectsOf } from '../page-objects';
import { withDocument } from '../pdfium';
import { drawnWords } from './drawn-words';

/** Shapes with more and more corners, as far below their line as given. */
async function shapes(depths: readonly number[]): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage([200, 100]);
  depths.forEach((depth, at) => {
    // Each shape has one tooth more than the last, which gives the three different corner counts a
    // word needs, yet all stay under the 40 at which one shape may be a word.
    const teeth = Array.from({ length: 3 + at }, (_, tooth) => `L ${tooth} ${tooth % 2} L ${tooth + 1} 0`).join(' ');
    page.drawSvgPath(`M 0 10 ${teeth} L 8 10 Z`, { x: 20 + at * 10, y: 60 - depth, color: grayscale(0) });
  });
  return Buffer.from(await document.save());
}

// Of five neighbouring pairs, more than 2.5 must end level within 0.4 points: the first row has
// three, the second none.
it.each([
  ['letters on a line, of which one reaches below it', [0, 0.1, 3, 0, 0, 0], 1],
  ['the parts of a drawing', [0, 4, 1, 6, 2, 5], 0],
])('looks for words in %s', async (_, depths, words) => {
  const found = withDocument(await shapes(depths), (document) =>
    document.page(0, (page) => drawnWords(objectsOf(page))),
  );
  expect(found).toHaveLength(words);
});
