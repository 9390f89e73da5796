import { deflateSync } from 'node:zlib';
import { PDFArray, PDFBool, PDFDocument, PDFName, PDFObjectCopier, PDFRawStream } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import type { Sharp } from 'sharp';
import { PdfDocument } from '../pdfium';
import { imageOf, possibleDpi } from './drawing';
import { onlyFilter } from './file-pictures';
import type { FilePicture, PackedPicture } from './file-pictures';

/** Drawn at once, since each takes four bytes of the library's memory. */
const MOST_PIXELS = 8_000_000;
const BLACK = 0;
const WHITE = 0xff;
const name = (text: string): PDFName => PDFName.of(text);
/** They lose a little whenever a picture is packed. */
const WITH_LOSS: readonly unknown[] = ['DCTDecode', 'JPXDecode'].map(name);
const TRANSPARENCY = ['SMask', 'Mask'].map(name);

export interface DrawnPicture {
  image: Sharp;
  isLossless: boolean;
  /** As it has to be described with these pixels. */
  picture: FilePicture;
}

/**
 * Any picture as people see it, whatever its colors and its packing are. One that paints a shape in the color of the
 * page is black where it does.
 */
export async function drawnPixels({ context }: PDFDocument, picture: FilePicture): Promise<DrawnPicture> {
  const { stream } = picture;
  const { pixels, ...size } = await colorsOf(await sheetWith(picture, WHITE));
  const isGray = pixels.every((value, at) => at % 3 === 0 || value === pixels[at - 1]);
  const image = sharp(pixels, { raw: { ...size, channels: 3 } });
  const dict = stream.dict.clone(context);
  dict.delete(name('Decode'));
  if (!isStencil(picture)) {
    dict.set(name('ColorSpace'), name(isGray ? 'DeviceGray' : 'DeviceRGB'));
    dict.set(name('BitsPerComponent'), context.obj(8));
    const hasHoles = dict.lookup(name('Mask')) instanceof PDFArray;
    if (hasHoles) dict.delete(name('Mask'));
    // Nothing is drawn of a picture that is too damaged, so it hides nothing either.
    if (hasHoles || pixels.every((value) => value === WHITE)) {
      const { pixels: others } = await colorsOf(await sheetWith(picture, BLACK));
      const shape = Buffer.alloc(pixels.length / 3, WHITE);
      others.forEach((value, at) => value !== pixels[at] && shape.fill(0, Math.floor(at / 3), Math.floor(at / 3) + 1));
      const entries = { Type: 'XObject', Subtype: 'Image', Width: size.width, Height: size.height };
      const mask = context.flateStream(shape, { ...entries, ColorSpace: 'DeviceGray', BitsPerComponent: 8 });
      if (shape.includes(0)) dict.set(name('SMask'), context.register(mask));
    }
  }
  return {
    image: isGray ? image.extractChannel(0) : image,
    isLossless: !WITH_LOSS.includes(onlyFilter(dict)),
    picture: { ...picture, ...size, stream: PDFRawStream.of(dict, stream.contents) },
  };
}

/** A page that shows nothing but the picture, on a black or white ground. */
async function sheetWith({ stream, width, height }: FilePicture, ground: number): Promise<Uint8Array> {
  const { context } = stream.dict;
  const opaque = stream.dict.clone(context);
  for (const key of TRANSPARENCY) if (opaque.lookup(key) instanceof PDFRawStream) opaque.delete(key);
  const sheet = await PDFDocument.create();
  const X = sheet.context.register(
    PDFObjectCopier.for(context, sheet.context).copy(PDFRawStream.of(opaque, stream.contents)),
  );
  const page = sheet.addPage([width, height]);
  page.node.set(name('Resources'), sheet.context.obj({ XObject: { X } }));
  const painted = `${ground / WHITE} g 0 0 ${width} ${height} re f 0 g ${width} 0 0 ${height} 0 0 cm /X Do`;
  page.node.set(name('Contents'), sheet.context.register(sheet.context.stream(painted)));
  return sheet.save({ useObjectStreams: false });
}

/** Three bytes for each pixel of a document's only page; a huge plan gets fewer pixels than points. */
async function colorsOf(pdf: Uint8Array): Promise<{ pixels: Buffer; width: number; height: number }> {
  const document = PdfDocument.open(pdf);
  try {
    const { dpi, width, height } = document.page(0, (page) => {
      const dpi = possibleDpi(page, 72);
      const dots = (side: number): number => Math.max(1, Math.round((side * dpi) / 72));
      return { dpi, width: dots(page.width), height: dots(page.height) };
    });
    const rows = Math.max(1, Math.floor(MOST_PIXELS / width));
    const strips: Buffer[] = [];
    for (let y0 = 0; y0 < height; y0 += rows) {
      const part = { x0: 0, y0, x1: width, y1: Math.min(height, y0 + rows) };
      const strip = document.page(0, (page) => page.render(dpi, { part }));
      strips.push(await imageOf(strip).raw().toBuffer());
    }
    return { pixels: Buffer.concat(strips), width, height };
  } finally {
    document.close();
  }
}

const isStencil = ({ stream }: FilePicture): boolean => stream.dict.lookup(name('ImageMask')) === PDFBool.True;

/** One bit for each pixel, which is all that a stencil may have, and enough for black and white. */
export function packBits(picture: FilePicture, gray: Buffer): PackedPicture | undefined {
  const { width, height } = picture;
  if (!isStencil(picture) && !gray.every((value) => value === BLACK || value === WHITE)) return undefined;
  const rowBytes = Math.ceil(width / 8);
  const bits = Buffer.alloc(rowBytes * height);
  for (const [at, value] of gray.entries()) {
    const x = at % width;
    const place = Math.floor(at / width) * rowBytes + ((at % width) >> 3);
    if (value > WHITE / 2) bits[place] = (bits[place] ?? 0) | (0x80 >> (x & 7));
  }
  return {
    data: deflateSync(bits, { level: 9 }),
    width,
    height,
    entries: { Filter: 'FlateDecode', BitsPerComponent: 1 },
  };
}
