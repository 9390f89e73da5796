import { PDFDocument } from '@cantoo/pdf-lib';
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
