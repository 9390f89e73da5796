/*
 * Checks that the hidden part of a picture is whitened only where nothing else shows it. One page
 * draws three pictures, two of them clipped, and fills an area with a pattern that paints one of
 * the clipped ones again. What pdfium sees in the saved bytes steers clearUnseen on the pdf-lib
 * document, whose streams are then compared with those from before.
 */
import { deflateSync } from 'node:zlib';
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import type { PDFRef } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { withDocument } from '../pdfium';
import { clearUnseen, seenParts } from './unseen-parts';

it('whitens what is cut off from a picture, but nothing that another picture or a pattern shows', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  /** Of different widths, by which they are told apart. */
  const picture = (Width: number, entries = {}): PDFRef =>
    context.register(
      context.stream(deflateSync(Buffer.alloc(Width * 40)), {
        ...{ Type: 'XObject', Subtype: 'Image', Width, Height: 40, ColorSpace: 'DeviceGray', BitsPerComponent: 8 },
        ...{ Filter: 'FlateDecode', ...entries },
      }),
    );
  const SMask = picture(40);
  const [cut, whole, painted] = [picture(41, { SMask }), picture(42, { SMask }), picture(43)];
  const pattern = context.stream('40 0 0 40 0 0 cm /X Do', {
    ...{ PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 40, 40], XStep: 40, YStep: 40 },
    Resources: { XObject: { X: painted } },
  });
  const page = document.addPage([200, 200]);
  const draw = (key: string, x: number, height: number): string =>
    `q ${x} 0 40 ${height} re W n 40 0 0 40 ${x} 0 cm /${key} Do Q`;
  // A and C show only the lowest 10 of 40 points, B everything. For A that is [0, 0, 1, 0.25] in
  // its own space: of its 40 rows, 26 to 39 stay and the others turn white.
  const content = `${draw('A', 0, 10)} ${draw('B', 50, 40)} ${draw('C', 100, 10)} /Pattern cs /P scn 0 100 40 40 re f`;
  page.node.set(PDFName.of('Contents'), context.register(context.stream(content)));
  page.node.set(
    PDFName.of('Resources'),
    context.obj({ XObject: { A: cut, B: whole, C: painted }, Pattern: { P: context.register(pattern) } }),
  );

  const seen = withDocument(await document.save({ useObjectStreams: false }), (saved) => seenParts(saved, [0]));
  const before = [cut, whole, SMask, painted].map((ref) => context.lookup(ref));
  await clearUnseen(document, seen, { dpi: Infinity, jpeg: 90 });
  // Compares by identity, not by content: a picture left alone is still the very same object. The
  // mask stays because B shows it whole, though A doesn't.
  const isKept = [cut, whole, SMask, painted].map((ref, index) => context.lookup(ref) === before[index]);
  expect(isKept).toEqual([false, true, true, true]);
});
