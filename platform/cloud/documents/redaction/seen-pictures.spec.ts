/*
 * Builds small documents in memory, runs keepSeenPixels on them and checks what became of their
 * pictures. The first test compares picture objects before and after, which tells a rewritten
 * picture from an untouched one without rendering. The others get a page from pageWith and render
 * it through `look` before and after the call, since the page may not change its looks. The table
 * of formats goes one step further: it swaps the page's content for one that draws the picture
 * whole, which brings to light what the file still holds.
 */
import { deflateSync } from 'node:zlib';
import { PDFDocument, PDFHexString, PDFName } from '@cantoo/pdf-lib';
import type { PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { withDocument } from '../pdfium';
import type { Picture } from '../pdfium';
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
  // Shared by `cut` and `whole`: since `whole` shows all of it, the clip around `cut` must not
  // clear it.
  const SMask = picture(40);
  const cut = picture(41, { SMask });
  const whole = picture(42, { SMask });
  const painted = picture(43);
  const pattern = context.stream('40 0 0 40 0 0 cm /X Do', {
    ...{ PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 40, 40], XStep: 40, YStep: 40 },
    Resources: { XObject: { X: painted } },
  });
  const page = document.addPage([200, 200]);
  // The clip lets through the lowest `height` points of a 40 point picture, so 10 leaves a quarter
  // in sight and 40 everything.
  const draw = (key: string, x: number, height: number): string =>
    `q ${x} 0 40 ${height} re W n 40 0 0 40 ${x} 0 cm /${key} Do Q`;
  // Tiles repeat every 40 points from 0, so the square from 100 to 140 shows the upper half of one
  // tile and the lower half of the next: together all of `painted`, of which C shows a quarter.
  const content = `${draw('A', 0, 10)} ${draw('B', 50, 40)} ${draw('C', 100, 10)} /Pattern cs /P scn 0 100 40 40 re f`;
  page.node.set(PDFName.of('Contents'), context.register(context.stream(content)));
  page.node.set(
    PDFName.of('Resources'),
    context.obj({ XObject: { A: cut, B: whole, C: painted }, Pattern: { P: context.register(pattern) } }),
  );

  // A picture that is written anew is another object under the same reference, so identity tells
  // whether it was touched.
  const before = [cut, whole, SMask, painted].map((ref) => context.lookup(ref));
  await keepSeenPixels(document);
  const isKept = [cut, whole, SMask, painted].map((ref, index) => context.lookup(ref) === before[index]);
  expect(isKept).toEqual([false, true, true, true]);
});

/** A page of 100 by 100 points with these pictures. */
async function pageWith(content: string, pictures: Record<string, [entries: object, content: Buffer]>) {
  const document = await PDFDocument.create();
  const { context } = document;
  const refs = Object.entries(pictures).map(([key, [entries, data]]) => {
    const size = { Type: 'XObject', Subtype: 'Image', Width: SIDE, Height: SIDE, BitsPerComponent: 8 };
    // The entries come last so that a case can override the color space and the bits.
    return [key, context.register(context.stream(data, { ...size, ColorSpace: 'DeviceGray', ...entries }))] as const;
  });
  const { node } = document.addPage([100, 100]);
  node.set(PDFName.of('Resources'), context.obj({ XObject: Object.fromEntries(refs) }));
  node.set(PDFName.of('Contents'), context.register(context.stream(content)));
  const look = async () =>
    withDocument(await document.save({ useObjectStreams: false }), (saved) => saved.page(0, (page) => page.render(72)));
  return { document, node, refs: Object.fromEntries(refs), look };
}

/**
 * Divisible by 8, so rows of 1 bit samples fill 5 bytes and rows of 4 bit samples 20, without
 * padding.
 */
const SIDE = 40;
/** Rows that hold something in both halves of the picture. */
const samples = (bytesInRow: number, byte: number): Buffer => deflateSync(Buffer.alloc(bytesInRow * SIDE, byte));
const FLATE = { Filter: 'FlateDecode' };

/** As a scanner packs a fax: the strip of a TIFF file, whose white is PDF's black. */
async function fax(): Promise<Buffer> {
  const create = { width: SIDE, height: SIDE, channels: 3, background: '#fff' } as const;
  const tiff = await sharp({ create }).toColourspace('b-w').tiff({ compression: 'ccittfax4', bitdepth: 1 }).toBuffer();
  // Bytes 4 to 7 say where the list of tags starts: a count of 2 bytes, then 12 bytes for each tag
  // with its value in the last 4.
  const tags = tiff.readUInt32LE(4);
  const valueOf = (tag: number): number => {
    for (let at = tags + 2; at < tiff.length; at += 12)
      if (tiff.readUInt16LE(at) === tag) return tiff.readUInt32LE(at + 8);
    throw new Error(`There is no tag ${tag}.`);
  };
  // 273 gives the start of the strip and 279 its length. Both stand in the tag itself only while
  // there is a single strip.
  return tiff.subarray(valueOf(273), valueOf(273) + valueOf(279));
}
const photo = (colors: 'cmyk' | 'srgb'): Promise<Buffer> =>
  sharp({ create: { width: SIDE, height: SIDE, channels: 3, background: '#284' } })
    .toColourspace(colors)
    .jpeg()
    .toBuffer();

const PHOTO = { ColorSpace: 'DeviceRGB', Filter: 'DCTDecode' };

it.each<[string, object, () => Buffer | Promise<Buffer>]>([
  ['print colors', { ColorSpace: 'DeviceCMYK', ...FLATE }, () => samples(SIDE * 4, 0x60)],
  ['a photograph in print colors', { ...PHOTO, ColorSpace: 'DeviceCMYK' }, () => photo('cmyk')],
  ['a photograph without an end', PHOTO, async () => (await photo('srgb')).subarray(0, -2)],
  [
    'a palette',
    { ColorSpace: ['Indexed', 'DeviceRGB', 1, PDFHexString.of('FFFFFF2040C0')], BitsPerComponent: 4, ...FLATE },
    () => samples(SIDE / 2, 0x11),
  ],
  ['black and white', { BitsPerComponent: 1, ...FLATE }, () => samples(SIDE / 8, 0)],
  [
    'a fax',
    {
      ...{ BitsPerComponent: 1, Filter: 'CCITTFaxDecode' },
      DecodeParms: { K: -1, Columns: SIDE, Rows: SIDE },
    },
    fax,
  ],
  ['a stencil', { ImageMask: true, BitsPerComponent: 1, Decode: [1, 0], ...FLATE }, () => samples(5, 0xff)],
])('whitens what is cut off or covered: %s', async (_, entries, content) => {
  // Only the left half, up to 20, is let through. The red is for the stencil, which has no color
  // of its own.
  const cut = 'q 0 0 20 40 re W n 0.8 0.1 0.1 rg 40 0 0 40 0 0 cm /X Do Q';
  // White paper from 20 to 50 hides the right half.
  const covered = 'q 0.8 0.1 0.1 rg 40 0 0 40 0 0 cm /X Do Q 1 g 20 0 30 50 re f';
  for (const shown of [cut, covered]) {
    const { document, node, refs, look } = await pageWith(shown, { X: [entries, await content()] });
    const before = await look();
    await keepSeenPixels(document);
    // Packing a photograph again changes its values a little, so small differences pass.
    expect(distance(before, await look())).toBeLessThan(12);
    // Without loss, a photograph would take far more room.
    const { dict } = document.context.lookup(refs['X']) as PDFRawStream;
    const packing = dict.lookup(PDFName.of('Filter'));
    expect(packing === PDFName.of('DCTDecode')).toBe('Filter' in entries && entries.Filter === PHOTO.Filter);

    // The resources stay, so X now appears without clip or cover.
    node.set(PDFName.of('Contents'), document.context.register(document.context.stream('40 0 0 40 0 0 cm /X Do')));
    const { data, stride } = await look();
    // The picture fills the lowest 40 of 100 rows: column 5 of row 80 lies in the half that was
    // seen, column 35 in the other.
    expect(data[80 * stride + 5 * 4]).toBeLessThan(200);
    expect(data[80 * stride + 35 * 4]).toBe(255);
  }
});

const distance = (a: Picture, b: Picture): number =>
  a.data.reduce((most, value, at) => Math.max(most, Math.abs(value - (b.data[at] ?? 0))), 0);

it('takes nothing from a picture that shows through another one', async () => {
  // Columns run from 0 to 39 * 6 = 234, never white, so whitening any of them would show.
  const steps = deflateSync(Buffer.from(Array.from({ length: SIDE ** 2 }, (_, at) => (at % SIDE) * 6)));
  const half = deflateSync(Buffer.alloc(SIDE ** 2, 100));
  // "K 0" draws K at 0. Its samples of 100 fall within the mask of 90 to 110 and are transparent,
  // and D can't be decoded, so B shows through both.
  const { document, look } = await pageWith(
    ['B 0', 'K 0', 'B 50', 'D 50'].map((at) => `q 40 0 0 40 ${at.slice(2)} 0 cm /${at[0]} Do Q`).join(' '),
    { B: [FLATE, steps], K: [{ ...FLATE, Mask: [90, 110] }, half], D: [PHOTO, Buffer.from('no photograph')] },
  );
  const before = await look();
  await keepSeenPixels(document);
  expect(distance(before, await look())).toBe(0);
});
