import { PDFDocument, rgb } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { PdfDocument } from '../pdfium';
import { uprightOf } from '../reading/upright';
import { figurePictures } from './figure-pictures';

it('gives what reaches out of the page the size of what can be seen', async () => {
  const drawing = await PDFDocument.create();
  drawing.addPage([360, 180]).drawRectangle({ x: -1e6, y: 90, width: 2e6, height: 1e6 });
  const document = PdfDocument.open(await drawing.save());
  const figure = { kind: 'figure' as const, words: [], x0: -1e6, x1: 1e6, y0: -1e6, y1: 90 };
  const pictures = await document.page(0, (page) => figurePictures(page, uprightOf(page, []), [figure]));
  const picture = pictures.get(figure);
  document.close();
  expect(picture).toMatchObject({ x0: 0, y0: 0 });
  expect(picture?.x1).toBeCloseTo(360);
  expect(picture?.y1).toBeCloseTo(90);
});

it('leaves what covers a picture where it is: it may hide a name', async () => {
  const file = await PDFDocument.create();
  const page = file.addPage([200, 100]);
  const white = { width: 200, height: 100, channels: 3, background: 'white' } as const;
  page.drawImage(await file.embedPng(await sharp({ create: white }).png().toBuffer()), { width: 200, height: 100 });
  page.drawRectangle({ x: 50, y: 40, width: 60, height: 20, color: rgb(1, 0, 0) });
  const document = PdfDocument.open(await file.save());
  const scan = { kind: 'figure' as const, words: [], objects: [0], x0: 0, x1: 200, y0: 0, y1: 100 };
  const pictures = await document.page(0, (shown) => figurePictures(shown, uprightOf(shown, []), [scan]));
  document.close();
  const { data, info } = await sharp(pictures.get(scan)?.data)
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  const at = (Math.floor(info.height / 2) * info.width + Math.floor(info.width * 0.4)) * info.channels;
  expect([...data.subarray(at, at + 3)]).toEqual([255, 0, 0]);
});
