/*
 * Draws a scan, swaps its picture for layers inside the loaded document, then saves and renders
 * that document to measure the brightness of one strip.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { withDocument } from '../pdfium';
import { imageOf } from './drawing';
import { filePictures, readPixels } from './file-pictures';
import { replaceByLayers } from './scan-layers';

it('keeps the ground of a logo even, beside its light letters', async () => {
  const width = 800;
  const height = 1000;
  // Red only: the last stroke ends at 253 and the logo at 280. At 72 dpi a dot is one point, so
  // these numbers also hold on the rendered page.
  const ground = { left: 256, top: 105, width: 19, height: 70 };
  const scan = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <rect width="${width}" height="${height}" fill="#eee"/><rect x="200" y="100" width="80" height="80" fill="#b02020"/>
    <path d="M220 125v30M235 125v30M250 125v30" stroke="#fff" stroke-width="6"/>
    <path d="M100 400h600M100 440h600M100 480h600" stroke="#111" stroke-width="6"/></svg>`;
  const source = await PDFDocument.create();
  const jpeg = await sharp(Buffer.from(scan)).jpeg({ quality: 95 }).toBuffer();
  source.addPage([width, height]).drawImage(await source.embedJpg(jpeg), { width, height });
  const document = await PDFDocument.load(await source.save());
  const [picture] = filePictures(document);
  const image = picture && readPixels(picture)?.image;
  // Lines and logo make about 2% of the dots ink, between `MIN_INK` and `MAX_INK`; outside of
  // these the answer would be false.
  expect(image && (await replaceByLayers(document, picture, image))).toBe(true);

  const shown = withDocument(Buffer.from(await document.save()), (saved) => saved.page(0, (page) => page.render(72)));
  const gray = await imageOf(shown).extract(ground).toColourspace('b-w').raw().toBuffer();
  expect(Math.max(...gray) - Math.min(...gray)).toBeLessThan(20);
});
