import { PDFArray, PDFBool, PDFName, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import type { PDFContext, PDFDocument } from '@cantoo/pdf-lib';
import { lib, scratch } from '../pdfium';
import { filePictures } from './file-pictures';

const name = (text: string): PDFName => PDFName.of(text);
/** Red, green and blue have 16 steps each, so that no color is taken for another one. */
const STEP = 16;
const COLORS = STEP ** 3;
/** Spreads the colors, so that pictures beside each other have different ones. */
const SPREAD = 1237;
/** Its color, and its number. */
const LAMP_BYTES = 6;
const HALF = 0x80;

/** How the format maps the lamps' colors: all black, all white, and each as it is. */
export const LIGHTS = [
  [0, 0, 0, 0, 0, 0],
  [1, 1, 1, 1, 1, 1],
  [0, 1, 0, 1, 0, 1],
];

/** Puts lamps in the places of all pictures: one dot in a color of its own, in the picture's shape. */
export function placeLamps(document: PDFDocument): { light: PDFRef; layers: PDFRef[][] } {
  const { context } = document;
  const all = filePictures(document);
  const masks = new Set(all.flatMap(({ stream }) => masksOf(stream)));
  const pictures = all.filter(({ ref }) => !masks.has(ref));
  const light = context.nextRef();
  const layers = pictures.map(({ ref, stream }) => [ref, ...masksOf(stream)]);
  pictures.forEach(({ ref, stream }, lamp) => context.assign(ref, lampOf(context, stream, lamp, light)));
  return { light, layers };
}

const masksOf = ({ dict }: PDFRawStream): PDFRef[] =>
  ['SMask', 'Mask'].flatMap((key) => {
    const mask = dict.get(name(key));
    return mask instanceof PDFRef && dict.lookup(name(key)) instanceof PDFRawStream ? [mask] : [];
  });

function lampOf(context: PDFContext, picture: PDFRawStream, lamp: number, light: PDFRef): PDFRawStream {
  const dot = { Type: 'XObject', Subtype: 'Image', Width: 1, Height: 1, BitsPerComponent: 8 };
  const dict = context.obj({ ...dot, ColorSpace: 'DeviceRGB', Decode: light });
  for (const key of ['SMask', 'Mask', 'OC'].map(name)) {
    const value = picture.dict.get(key);
    if (value) dict.set(key, value);
  }
  if (picture.dict.lookup(name('ImageMask')) === PDFBool.True) dict.set(name('Mask'), context.register(picture));
  if (picture.dict.lookup(name('Mask')) instanceof PDFArray) {
    // Certain colors of the picture are transparent: nobody knows where, so all that lies beneath may be seen.
    const half = context.stream(Uint8Array.of(HALF), { ...dot, ColorSpace: 'DeviceGray' });
    dict.delete(name('Mask'));
    dict.set(name('SMask'), context.register(half));
  }
  const color = colorOf(lamp);
  const channels = [color >> 8, (color >> 4) % STEP, color % STEP].map((step) => step * STEP + STEP / 2);
  return PDFRawStream.of(dict, Uint8Array.of(...channels, lamp >> 16, lamp >> 8, lamp));
}

export const colorOf = (lamp: number): number => (lamp * SPREAD) % COLORS;

/** The color that a dot comes closest to. */
export const colorAt = (dots: Buffer, at: number): number =>
  [0, 1, 2].reduce((color, channel) => color * STEP + Math.floor((dots[at + channel] ?? 0) / STEP), 0);

/** The number of a lamp on a page; none for a picture that stands in the page's own code. */
export const lampIn = (picture: number): number | undefined =>
  scratch(LAMP_BYTES, (p) => {
    if (lib.FPDFImageObj_GetImageDataRaw(picture, p, LAMP_BYTES) !== LAMP_BYTES) return undefined;
    return [3, 4, 5].reduce((lamp, at) => lamp * 256 + (lib.pdfium.getValue(p + at, 'i8') & 255), 0);
  });
