/*
 * Draws small PDF documents in memory and checks which parts of a page are taken for something
 * that only its picture tells. Most cases put a drawing or picture below ordinary text, ask
 * unreadPlaces for places and then pageImage for an image of them. One compares the place itself,
 * and the last runs the whole recognition and reads the words back.
 */
import { PDFDocument, PDFName, drawObject, grayscale } from '@cantoo/pdf-lib';
import type { PDFPage } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { PdfDocument, withDocument } from '../pdfium';
import { pageImage } from './page-image';
import { recogniseText } from './recognise';
import { unreadPlaces } from './scan';

/**
 * It has 63 letters without its blanks. Six lines make 378, more than the 150 of a stamp, while a
 * single one stays between 10 and 150, where the pictures decide.
 */
const LINE = 'The survey of the harbour was finished in October, and all the dues are paid.';

/** A page with text, and what else is drawn on it. */
async function page(draw: (page: PDFPage) => unknown, lines = 6): Promise<Buffer> {
  const document = await PDFDocument.create();
  const shown = document.addPage([595, 842]);
  for (let line = 0; line < lines; line += 1) shown.drawText(LINE, { x: 50, y: 780 - line * 15, size: 11 });
  await draw(shown);
  return Buffer.from(await document.save());
}

/** “HELEN”, as plans write it: each side of a letter is a line of its own. */
const STROKES =
  '0 0 0 6 4 0 4 6 0 3 4 3 8 0 8 6 8 0 12 0 8 3 11 3 8 6 12 6 16 0 16 6 16 0 20 0 24 0 24 6 24 0 28 0 24 3 27 3 24 6 28 6 32 0 32 6 32 6 36 0 36 0 36 6';

function drawStrokes(page: PDFPage): void {
  // Four numbers are one line. At 1.5 points a unit, letters are 9 points high, so even their
  // upright and level sides are shorter than the 20 points of a stroke and count as drawn.
  const [...numbers] = STROKES.split(' ').map(Number);
  for (let at = 0; at < numbers.length; at += 4) {
    const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = numbers.slice(at, at + 4).map((number) => number * 1.5);
    page.drawLine({ start: { x: 60 + x0, y: 400 + y0 }, end: { x: 60 + x1, y: 400 + y1 }, thickness: 0.8 });
  }
}

/** A picture in strips of a few points, from `top` downwards. */
const drawStrips =
  (text: string, top: number, height: number) =>
  async (page: PDFPage): Promise<void> => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1190" height="${2 * height}" font-family="DejaVu Sans" font-size="40">
      <rect width="100%" height="100%" fill="#fff"/><text x="120" y="60">${text}</text></svg>`;
    // The drawing has two pixels to a point, so 10 of its rows fill a strip of 5 points. The
    // height has to be a multiple of 5, or the last strip would reach beyond the drawing.
    for (let down = 0; down < height; down += 5) {
      const part = sharp(Buffer.from(svg)).extract({ left: 0, top: 2 * down, width: 1190, height: 10 });
      const strip = await page.doc.embedPng(await part.png().toBuffer());
      page.drawImage(strip, { x: 0, y: top - down - 5, width: 595, height: 5 });
    }
  };

function drawDeep(page: PDFPage): void {
  const { context } = page.doc;
  const form = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 595, 842] };
  let inner = context.register(context.stream('50 400 m 90 450 l 130 400 l f', form));
  // Each form has resources of its own, so the same name X leads one step further inwards every
  // time, down to the triangle.
  for (let depth = 0; depth < 12; depth += 1)
    inner = context.register(context.stream('/X Do', { ...form, Resources: { XObject: { X: inner } } }));
  page.pushOperators(drawObject(page.node.newXObject('X', inner)));
}

const drawTable = (page: PDFPage): void => {
  // These have no slanting side and are too long for strokes, so they count as grounds.
  for (let row = 0; row < 9; row += 1)
    page.drawRectangle({ x: 50, y: 300 - row * 20, width: 300, height: 20, color: grayscale(0.9), borderWidth: 1 });
};

const drawCurve = (page: PDFPage): void => {
  // So many sides make the curve no plain line, and unreadPlaces does give a place for it. That
  // nothing is read has to come from pageImage.
  const waves = Array.from({ length: 40 }, (_, at) => `L ${at * 10} ${Math.sin(at / 4) * 50}`).join(' ');
  page.drawSvgPath(`M 0 0 ${waves}`, { x: 80, y: 300, borderWidth: 1.5 });
  for (let at = 0; at < 9; at += 1) page.drawCircle({ x: 80 + at * 40, y: 300, size: 2.5 });
};

/** Whether anything of the page is read that isn't text. */
const isRead = async (bytes: Buffer, everything = true): Promise<boolean> => {
  const document = PdfDocument.open(bytes);
  try {
    const places = document.page(0, (shown) => unreadPlaces(shown, everything));
    // Without a place, no image is asked for.
    return places.length > 0 && !!(await pageImage((use) => document.page(0, use), places, everything));
  } finally {
    document.close();
  }
};

it.each([
  ['letters of single strokes', drawStrokes, true],
  ['a picture in low strips', drawStrips('Helen Marsh', 500, 40), true],
  ['the grounds of a table', drawTable, false],
  ['a curve with its dots', drawCurve, false],
])('reads of a page with text: %s', async (_, draw, expected) => {
  expect(await isRead(await page(draw))).toBe(expected);
});

it('looks into forms however deep they lie', async () => {
  const places = withDocument(await page(drawDeep), (document) =>
    document.page(0, (shown) => unreadPlaces(shown, true)),
  );
  // The triangle spans 50 to 130 and 400 to 450; 4 points of white are added on each side.
  expect(places).toEqual([[46, 396, 134, 454]]);
});

it('takes a page for a scan that was stored in strips and has a stamped number', async () => {
  // The strips cover nearly the whole page and the one line has fewer than 150 letters, so it is a
  // scan even without looking for everything.
  expect(await isRead(await page(drawStrips('Helen Marsh', 842, 840), 1), false)).toBe(true);
});

it('reads what a layer shows that is switched off, for those who search', async () => {
  const document = await PDFDocument.load(await page(drawStrips('Helen Marsh', 500, 40)));
  const { context } = document;
  const layer = context.register(context.obj({ Type: 'OCG' }));
  // The pictures are known by their dictionaries; each strip has to join the layer, or it would
  // stay visible.
  for (const [, object] of context.enumerateIndirectObjects())
    if ('dict' in object && String(context.lookup(object)).includes('/Image'))
      Object(object).dict.set(PDFName.of('OC'), layer);
  document.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer] } }));
  // Looking for everything removes the layer settings before the pages are drawn, which brings the
  // strips back.
  const read = await recogniseText(Buffer.from(await document.save()), { everything: true, limitMs: 1e5 });
  const text = withDocument(read, (result) =>
    result.page(0, (shown) =>
      shown
        .characters()
        .map((letter) => letter.text)
        .join(''),
    ),
  );
  // The text drawn on the page lacks these words, so they can only come from the picture.
  expect(text).toContain('Helen Marsh');
});
