import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { pictures } from '../../../paxlin/fixtures/judges';
import { withDocument } from '../pdfium';
import { shownPictures } from './shown-pictures';
import { shrinkPictures } from './shrink-pictures';

const SIDE = 800;
/** Grainy, so that it packs better with a loss. */
const noise = { type: 'gaussian', mean: 210, sigma: 20 } as const;

it('changes nothing of what pages show of strips, of pictures with a matte, and of hidden scans', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const lines = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}">
    <path d="M100 100v600M700 100v600M200 300h400M200 400h400M200 500h400" stroke="#111" stroke-width="24"/></svg>`;
  const scan = sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: '#fff', noise } });
  const drawn = await scan
    .composite([{ input: Buffer.from(lines) }])
    .png()
    .toBuffer();
  const addPicture = async (top: number, height: number, entries: object = {}) => {
    const part = sharp(drawn).extract({ left: 0, top, width: SIDE, height });
    // Phones often leave out the mark at the end.
    const file = await part.jpeg({ quality: 98 }).toBuffer();
    const jpeg = height === SIDE ? file.subarray(0, -2) : file;
    const size = { Width: SIDE, Height: height, BitsPerComponent: 8, ColorSpace: 'DeviceRGB' };
    const dict = { Type: 'XObject', Subtype: 'Image', ...size, Filter: 'DCTDecode', ...entries };
    return context.register(context.stream(jpeg, dict));
  };
  const [strips, matte, hidden] = [1, 2, 3].map(() => document.addPage([200, 200]));
  const show = (page: typeof strips, picture: Awaited<ReturnType<typeof addPicture>>, top = 0, height = SIDE) => {
    const name = page?.node.newXObject('Picture', picture).asString();
    const place = `200 0 0 ${height / 4} 0 ${(SIDE - top - height) / 4}`;
    page?.node.addContentStream(context.register(context.stream(`q ${place} cm ${name} Do Q\n`)));
  };
  for (let top = 0; top < SIDE; top += 5) show(strips, await addPicture(top, 5), top, 5);
  const mask = { Type: 'XObject', Subtype: 'Image', Width: SIDE, Height: SIDE, BitsPerComponent: 8 };
  const SMask = context.register(
    context.flateStream(Buffer.alloc(SIDE * SIDE, 128), { ...mask, ColorSpace: 'DeviceGray', Matte: [0, 0, 0] }),
  );
  show(matte, await addPicture(0, SIDE, { SMask }));
  const OC = context.register(context.obj({ Type: 'OCG' }));
  document.catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [OC], D: { OFF: [OC] } }));
  show(hidden, await addPicture(0, SIDE, { OC }));

  const source = await document.save();
  const changed = await PDFDocument.load(source);
  const quality = { dpi: 100, jpeg: 75, layers: true };
  await shrinkPictures(changed, withDocument(source, shownPictures), quality, () => undefined);
  const result = await changed.save();
  expect(result.length).toBeLessThan(source.length / 2);
  const after = pictures(result);
  const changes = pictures(source).map(({ data }, page) => {
    const sum = data.reduce((total, value, at) => total + Math.abs(value - (after[page]?.data[at] ?? 999)), 0);
    return Math.round(sum / data.length);
  });
  expect(Math.max(...changes)).toBeLessThan(10);
});
