/*
 * Lays two words over the page that Tesseract makes of a blank white picture, saves it, and checks
 * that readPage finds both in the result.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { withDocument } from '../pdfium';
import { readPage } from '../reading/pages/page-content';
import { installedModel } from './languages';
import { flatPicture } from './picture-parts';
import { runTesseract } from './tesseract';
import { textLayer } from './text-layer';

it('keeps a letter that is a single stroke, with the mark of its doubt', async () => {
  const white = sharp({ create: { width: 600, height: 200, channels: 3, background: '#fff' } });
  const { document } = await runTesseract([await flatPicture(white)], 300, await installedModel('english'), 'columns');
  const lookOf = (text: string, x0: number, x1: number) => ({
    word: { text, x0, x1, y0: 60, y1: 100, confidence: 70, line: '1' },
    ...{ foot: 100, size: 54, isBold: false, blank: 14 },
  });
  // At size 54 two letters are 54 dots wide by nature, so 7 dots would mean a stretch of 13
  // percent. textLayer raises that to 35, about 19 dots, which still ends before the next word at
  // 85.
  const looks = { words: [lookOf('I?', 50, 57), lookOf('paid', 85, 170)], slope: 0 };
  const page = await textLayer(document, looks, [], 300, 'Hidden');
  const { words } = withDocument(Buffer.from(await page.save()), (own) => own.page(0, readPage));
  expect(words.map(({ text }) => text)).toEqual(['I?', 'paid']);
});
