/*
 * Checks that slantOf gives back the opposite of the slant a sample scan was made with, to within
 * 0.3 degrees: 1.5 has to come out near -1.5, so the sum of both is near 0.
 */
import { expect, it } from 'vitest';
import { PdfDocument } from '../pdfium';
import { scannedDocument } from '../testing/samples';
import { slantOf } from './slant';

const DPI = 300;

it.each([
  [0, 0],
  [0, 1.5],
  [1, 0],
  [1, 1.5],
  [3, -2],
])('sees how askew lines lie, after %i quarter turns: %d degrees', async (page, slant) => {
  const document = PdfDocument.open(await scannedDocument([{ page, slant }]));
  const found = document.page(0, (scan) => slantOf(scan.render(DPI, { gray: true }), DPI));
  document.close();
  expect(Math.abs(found + slant)).toBeLessThan(0.3);
});

it('goes by the lines where dust has left a streak, or the lid a dark edge', async () => {
  const document = PdfDocument.open(await scannedDocument([{ slant: 1.5 }]));
  const picture = document.page(0, (scan) => scan.render(DPI, { gray: true }));
  document.close();
  // Both bands run the whole height, so 75 rows (300 / 4) above and below their dots it is dark
  // too: slantOf leaves these out of lines that run down, except near the ends.
  for (const [from, to] of [
    [0, 60],
    [200, 206],
  ] as const)
    for (let row = 0; row < picture.height; row += 1)
      picture.data.fill(0, row * picture.stride + from, row * picture.stride + to);
  expect(Math.abs(slantOf(picture, DPI) + 1.5)).toBeLessThan(0.3);
});
