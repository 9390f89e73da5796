import { PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import type { Sharp } from 'sharp';
import type { FilePicture } from './file-pictures';

/** Ink is darker than what surrounds it, and dark by itself. */
const MIN_CONTRAST = 28;
const MAX_BRIGHTNESS = 170;
/** Text makes its surroundings darker too, but leaves them lighter than this, also in bold. */
const DARK_GROUND = 128;
/** Outside of this a picture shows no page of text: a photograph, or an empty sheet. */
const MIN_INK = 0.002;
const MAX_INK = 0.25;
/** Pixels in a row and a column that share one color of their letters. */
const CELL = 16;
const PAPER_SCALE = 1 / 2;

interface Layers {
  /** One byte a pixel: 0 is ink. */
  letters: Buffer;
  /** The page with its letters wiped away. */
  paper: Buffer;
  /** The letters' colors, one for each cell. */
  tint: Buffer;
  across: number;
  down: number;
}

/**
 * Replaces a scan by sharp letters over soft paper: a fraction of its size, and still good to read. Answers false, and
 * changes nothing, where the picture is no page of text.
 */
export async function replaceByLayers(document: PDFDocument, picture: FilePicture, image: Sharp): Promise<boolean> {
  const { width, height } = picture;
  const layers = await separate(image, width, height);
  if (!layers) return false;
  const { context } = document;
  const { letters, paper, tint, across, down } = layers;

  const add = (data: Buffer, entries: Parameters<typeof context.stream>[1]) =>
    context.register(context.stream(data, { Type: 'XObject', Subtype: 'Image', ...entries }));
  const colored = { BitsPerComponent: 8, ColorSpace: 'DeviceRGB', Filter: 'DCTDecode' };

  const stencil = await packLetters(letters, width, height);
  const mask = add(stencil.data, {
    ...{ ImageMask: true, Width: stencil.width, Height: stencil.height, BitsPerComponent: 1 },
    ...{ Filter: 'CCITTFaxDecode' },
    DecodeParms: { K: -1, Columns: stencil.width, Rows: stencil.height, BlackIs1: false },
  });
  const size = [width, height].map((side) => Math.ceil(side * PAPER_SCALE)) as [number, number];
  const ground = await sharp(paper, { raw: { width, height, channels: 3 } })
    .resize(...size)
    .jpeg({ quality: 40, mozjpeg: true })
    .toBuffer();
  const colors = await sharp(tint, { raw: { width: across, height: down, channels: 3 } })
    .jpeg({ quality: 60 })
    .toBuffer();
  const resources = {
    XObject: {
      P: add(ground, { ...colored, Width: size[0], Height: size[1] }),
      L: add(colors, { ...colored, Width: across, Height: down, Mask: mask }),
    },
  };
  // Pages draw a picture one unit wide and high, so the form that replaces it has that size too.
  const x = stencil.width / width;
  const y = stencil.height / height;
  const form = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 1, 1], Resources: resources };
  context.assign(picture.ref, context.stream(`q /P Do ${x} 0 0 ${y} 0 ${1 - y} cm /L Do Q`, form));
  return true;
}

/** Whether layers can replace the picture: not if it has a transparency of its own, or can be hidden. */
export const canBeLayered = ({ stream }: FilePicture): boolean =>
  !['SMask', 'OC'].some((key) => stream.dict.has(PDFName.of(key)));

async function separate(image: Sharp, width: number, height: number): Promise<Layers | undefined> {
  const color = await image.clone().toColourspace('srgb').removeAlpha().raw().toBuffer();
  const gray = await grayOf(sharp(color, { raw: { width, height, channels: 3 } }));
  const around = await grayOf(sharp(gray, { raw: { width, height, channels: 1 } }).blur(Math.max(3, width / 100)));

  const areas = darkAreas(gray, around, width);
  const letters = Buffer.alloc(width * height, 255);
  const paper = Buffer.from(color);
  const across = Math.ceil(width / CELL);
  const down = Math.ceil(height / CELL);
  const sums = new Float64Array(across * down * 4);
  let ink = 0;
  for (let at = 0; at < gray.length; at += 1) {
    const brightness = gray[at] ?? 0;
    const ground = around[at] ?? 0;
    if (!areas[at] && (brightness > ground - MIN_CONTRAST || brightness > MAX_BRIGHTNESS)) continue;
    ink += 1;
    if (areas[at]) continue;
    letters[at] = 0;
    const cell = 4 * (Math.floor(Math.floor(at / width) / CELL) * across + Math.floor((at % width) / CELL));
    sums[cell + 3] = (sums[cell + 3] ?? 0) + 1;
    for (let c = 0; c < 3; c += 1) {
      sums[cell + c] = (sums[cell + c] ?? 0) + (color[at * 3 + c] ?? 0);
      paper[at * 3 + c] = Math.min(255, ground + 20);
    }
  }
  if (ink < MIN_INK * gray.length || ink > MAX_INK * gray.length) return undefined;
  return { letters, paper, tint: tintOf(sums), across, down };
}

/**
 * Marks the dots of dark areas, such as logos and the heads of tables: in the middle of one, nothing is darker than what
 * surrounds it. Taken for letters, an area would lose that middle, and the light letters on it.
 */
function darkAreas(gray: Buffer, around: Buffer, width: number): Uint8Array {
  const areas = new Uint8Array(gray.length);
  const open: number[] = [];
  const mark = (at: number): void => {
    if (areas[at] || (gray[at] ?? 255) > MAX_BRIGHTNESS) return;
    areas[at] = 1;
    open.push(at);
  };
  around.forEach((ground, at) => ground < DARK_GROUND && (gray[at] ?? 0) > ground - MIN_CONTRAST && mark(at));
  while (open.length > 0) {
    const at = open.pop() ?? 0;
    for (const next of [at - 1, at + 1, at - width, at + width]) mark(next);
  }
  return areas;
}

const grayOf = (image: Sharp): Promise<Buffer> => image.toColourspace('b-w').raw().toBuffer();

/** Cells without letters take the color before them, so that nothing blurs into their neighbours. */
function tintOf(sums: Float64Array): Buffer {
  const tint = Buffer.alloc((sums.length / 4) * 3);
  let last = 0;
  for (let cell = 0; cell < sums.length / 4; cell += 1) {
    if (sums[cell * 4 + 3]) last = cell;
    const count = sums[last * 4 + 3] ?? 0;
    for (let c = 0; c < 3 && count > 0; c += 1) {
      // Rather too dark: letters are pale at their edges.
      tint[cell * 3 + c] = Math.max(0, ((sums[last * 4 + c] ?? 0) / count) * 1.2 - 45);
    }
  }
  return tint;
}

/** Packs the letters as a fax does: the one tile of a TIFF file holds just that data. Its sides are multiples of 16. */
async function packLetters(letters: Buffer, width: number, height: number) {
  const [tileWidth, tileHeight] = [width, height].map((side) => Math.ceil(side / 16) * 16) as [number, number];
  const tiff = await sharp(letters, { raw: { width, height, channels: 1 } })
    .toColourspace('b-w')
    .tiff({ compression: 'ccittfax4', bitdepth: 1, miniswhite: true, tile: true, tileWidth, tileHeight })
    .toBuffer();
  const [offset, size] = [324, 325].map((tag) => tiffValue(tiff, tag)) as [number, number];
  return { data: tiff.subarray(offset, offset + size), width: tileWidth, height: tileHeight };
}

function tiffValue(tiff: Buffer, tag: number): number {
  const start = tiff.readUInt32LE(4);
  const entries = Array.from({ length: tiff.readUInt16LE(start) }, (_, index) => start + 2 + index * 12);
  const entry = entries.find((at) => tiff.readUInt16LE(at) === tag && tiff.readUInt32LE(at + 4) === 1);
  if (entry === undefined) throw new Error('The letters of a scan could not be packed.');
  return tiff.readUInt32LE(entry + 8);
}
