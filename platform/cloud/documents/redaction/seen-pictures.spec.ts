import { deflateSync } from 'node:zlib';
import { PDFDocument, PDFHexString, PDFName } from '@cantoo/pdf-lib';
import type { PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { withDocument } from '../pdfium';
import { keepSeenPixels } from './seen-pictures';

it('whitens what is cut off from a picture, but nothing that another picture or a pattern shows', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  /** Of different widths, by which they are told apart. */
  const picture = (Width: number, entries = {}): PDFRef =>
    context.register(
      context.stream(deflateSync(Buffer.alloc(Width * 40, 99)), {
        ...{ Type: 'XObject', Subtype: 'Image', Width, Height: 40, ColorSpace: 'DeviceGray', BitsPerComponent: 8 },
        ...{ Filter: 'FlateDecode', ...entries },
      }),
    );
  const SMask = picture(40);
  const cut = picture(41, { SMask });
  const whole = picture(42, { SMask });
  const painted = picture(43);
  const pattern = context.stream('40 0 0 40 0 0 cm /X Do', {
    ...{ PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 40, 40], XStep: 40, YStep: 40 },
    Resources: { XObject: { X: painted } },
  });
  const page = document.addPage([200, 200]);
  const draw = (key: string, x: number, height: number): string =>
    `q ${x} 0 40 ${height} re W n 40 0 0 40 ${x} 0 cm /${key} Do Q`;
  const content = `${draw('A', 0, 10)} ${draw('B', 50, 40)} ${draw('C', 100, 10)} /Pattern cs /P scn 0 100 40 40 re f`;
  page.node.set(PDFName.of('Contents'), context.register(context.stream(content)));
  page.node.set(
    PDFName.of('Resources'),
    context.obj({ XObject: { A: cut, B: whole, C: painted }, Pattern: { P: context.register(pattern) } }),
  );

  const before = [cut, whole, SMask, painted].map((ref) => context.lookup(ref));
  await keepSeenPixels(document);
  const isKept = [cut, whole, SMask, painted].map((ref, index) => context.lookup(ref) === before[index]);
  expect(isKept).toEqual([false, true, true, true]);
});

const SIDE = 40;
/** Rows that hold something in both halves of the picture. */
const samples = (bytesInRow: number, byte: number): Buffer => deflateSync(Buffer.alloc(bytesInRow * SIDE, byte));
const FLATE = { Filter: 'FlateDecode' };

/** As a scanner packs a fax: the strip of a TIFF file, whose white is PDF's black. */
async function fax(): Promise<Buffer> {
  const create = { width: SIDE, height: SIDE, channels: 3, background: '#fff' } as const;
  const tiff = await sharp({ create }).toColourspace('b-w').tiff({ compression: 'ccittfax4', bitdepth: 1 }).toBuffer();
  const tags = tiff.readUInt32LE(4);
  const valueOf = (tag: number): number => {
    for (let at = tags + 2; at < tiff.length; at += 12)
      if (tiff.readUInt16LE(at) === tag) return tiff.readUInt32LE(at + 8);
    throw new Error(`There is no tag ${tag}.`);
  };
  return tiff.subarray(valueOf(273), valueOf(273) + valueOf(279));
}
const cmykPhoto = (): Promise<Buffer> =>
  sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: '#284' } })
    .toColourspace('cmyk')
    .jpeg()
    .toBuffer();

it.each<[string, object, () => Buffer | Promise<Buffer>]>([
  ['print colors', { ColorSpace: 'DeviceCMYK', BitsPerComponent: 8, ...FLATE }, () => samples(SIDE * 4, 0x60)],
  ['a photograph in print colors', { ColorSpace: 'DeviceCMYK', BitsPerComponent: 8, Filter: ['DCTDecode'] }, cmykPhoto],
  [
    'a palette',
    { ColorSpace: ['Indexed', 'DeviceRGB', 1, PDFHexString.of('FFFFFF2040C0')], BitsPerComponent: 4, ...FLATE },
    () => samples(SIDE / 2, 0x11),
  ],
  ['black and white', { ColorSpace: 'DeviceGray', BitsPerComponent: 1, ...FLATE }, () => samples(SIDE / 8, 0)],
  [
    'a fax',
    {
      ...{ ColorSpace: 'DeviceGray', BitsPerComponent: 1, Filter: 'CCITTFaxDecode' },
      DecodeParms: { K: -1, Columns: SIDE, Rows: SIDE },
    },
    fax,
  ],
  ['a stencil', { ImageMask: true, BitsPerComponent: 1, Decode: [1, 0], ...FLATE }, () => samples(5, 0xff)],
])('whitens what is cut off: %s', async (_, entries, content) => {
  const document = await PDFDocument.create();
  const { context } = document;
  const form = { Type: 'XObject', Subtype: 'Image', Width: SIDE, Height: SIDE };
  const picture = context.register(context.stream(await content(), { ...form, ...entries }));
  const page = document.addPage([100, 100]);
  page.node.set(PDFName.of('Resources'), context.obj({ XObject: { X: picture } }));
  const draw = (left: number): string => `q ${left} 0 20 40 re W n 0.8 0.1 0.1 rg 40 0 0 40 ${left} 0 cm /X Do Q`;
  page.node.set(PDFName.of('Contents'), context.register(context.stream(draw(0))));

  const look = async () =>
    withDocument(await document.save({ useObjectStreams: false }), (saved) =>
      saved.page(0, (shown) => shown.render(72)),
    );
  const before = await look();
  await keepSeenPixels(document);
  const after = await look();
  const distance = before.data.reduce((most, value, at) => Math.max(most, Math.abs(value - (after.data[at] ?? 0))), 0);
  expect(distance).toBeLessThan(12);
  // Without loss, a photograph would take far more room.
  const packing = (context.lookup(picture) as PDFRawStream).dict.lookup(PDFName.of('Filter'));
  expect(packing === PDFName.of('DCTDecode')).toBe(content === cmykPhoto);

  page.node.set(PDFName.of('Contents'), context.register(context.stream('40 0 0 40 0 0 cm /X Do')));
  const whole = await look();
  const at = (x: number): number => whole.data[80 * whole.stride + x * 4] ?? 0;
  expect(at(5)).toBeLessThan(200);
  expect(at(35)).toBe(255);
});
