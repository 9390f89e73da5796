import { crc32 } from 'node:zlib';
import { PDFArray, PDFBool, PDFDict, PDFName, PDFNumber, PDFRawStream, decodePDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import type { Sharp } from 'sharp';
import { pictureKey } from './shown-pictures';

/** A picture as it lies in the file. */
export interface FilePicture {
  ref: PDFRef;
  stream: PDFRawStream;
  width: number;
  height: number;
  /** See `pictureKey`. */
  key: string;
}

const name = (text: string): PDFName => PDFName.of(text);

export function filePictures({ context }: PDFDocument): FilePicture[] {
  return context.enumerateIndirectObjects().flatMap(([ref, stream]) => {
    if (!(stream instanceof PDFRawStream) || stream.dict.get(name('Subtype')) !== name('Image')) return [];
    const width = numberIn(stream.dict, 'Width');
    const height = numberIn(stream.dict, 'Height');
    if (!width || !height) return [];
    return [{ ref, stream, width, height, key: pictureKey(width, height, stream.contents.length) }];
  });
}

/**
 * The pixels of gray and RGB pictures with 8 bits for each color, which are nearly all large ones; undefined for
 * others. `isLossless` tells what the file keeps.
 */
export function readPixels({ stream, width, height }: FilePicture): { image: Sharp; isLossless: boolean } | undefined {
  const { dict } = stream;
  const channels = channelsOf(dict);
  const isPlain =
    !dict.has(name('Decode')) && !dict.has(name('Mask')) && dict.lookup(name('ImageMask')) !== PDFBool.True;
  if (!channels || !isPlain || numberIn(dict, 'BitsPerComponent') !== 8) return undefined;

  const filter = onlyFilter(dict);
  // Otherwise gray pixels would become colored, while the document still declares them gray.
  const colors = channels === 1 ? 'b-w' : 'srgb';
  // The colors that the document declares count, not a profile inside the JPEG file.
  if (filter === name('DCTDecode')) {
    // Taken out of the file: each clone of the image would copy all that lies in the same memory, the whole document.
    const data = Buffer.from(stream.contents);
    // Photographs of phones are often damaged a little, which no page shows.
    const image = sharp(data, { ignoreIcc: true, failOn: 'none' });
    return { image: image.toColourspace(colors), isLossless: false };
  }
  if (filter !== name('FlateDecode')) return undefined;
  const prediction = predictionOf(dict);
  if (prediction === 'png') {
    return { image: sharp(pngOf(stream.contents, width, height, channels)).toColourspace(colors), isLossless: true };
  }
  if (prediction) return undefined;
  const size = width * height * channels;
  const data = decodePDFRawStream(stream).decode();
  if (data.length < size) return undefined;
  const image = sharp(data.subarray(0, size), { raw: { width, height, channels } }).toColourspace(colors);
  return { image, isLossless: true };
}

function channelsOf(dict: PDFDict): 1 | 3 | undefined {
  const space = dict.lookup(name('ColorSpace'));
  if (space === name('DeviceGray')) return 1;
  if (space === name('DeviceRGB')) return 3;
  if (!(space instanceof PDFArray) || space.lookup(0) !== name('ICCBased')) return undefined;
  const profile = space.lookup(1);
  const channels = profile instanceof PDFRawStream ? numberIn(profile.dict, 'N') : undefined;
  return channels === 1 || channels === 3 ? channels : undefined;
}

/** How the file packs it, unless it does so in several steps. */
export function onlyFilter(dict: PDFDict): unknown {
  const filter = dict.lookup(name('Filter'));
  if (!(filter instanceof PDFArray)) return filter;
  return filter.size() === 1 ? filter.lookup(0) : undefined;
}

/** Whether the file only keeps how the pixels differ from their neighbours. */
function predictionOf(dict: PDFDict): 'png' | 'other' | undefined {
  const list = dict.lookup(name('DecodeParms'));
  const settings = list instanceof PDFArray ? list.lookup(0) : list;
  const predictor = settings instanceof PDFDict ? (numberIn(settings, 'Predictor') ?? 1) : 1;
  if (predictor >= 10) return 'png';
  return predictor > 1 ? 'other' : undefined;
}

function numberIn(dict: PDFDict, key: string): number | undefined {
  const value = dict.lookup(name(key));
  return value instanceof PDFNumber ? value.asNumber() : undefined;
}

export interface PackedPicture {
  data: Buffer;
  width: number;
  height: number;
  /** What the file has to say about the packing. */
  entries: { Filter: string; DecodeParms?: Record<string, number>; BitsPerComponent?: number };
}

/** Changes the image, as `packLossless` does: a copy of it would hold its whole file once more. */
export async function packAsJpeg(image: Sharp, quality: number): Promise<PackedPicture> {
  const { data, info } = await image.jpeg({ quality, mozjpeg: true }).toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height, entries: { Filter: 'DCTDecode' } };
}

/** PDF knows the packing of a PNG file, rows foretold from their neighbours, but not the file around it. */
export async function packLossless(image: Sharp): Promise<PackedPicture> {
  const png = image.png({ compressionLevel: 9, adaptiveFiltering: true, palette: false });
  const { data, info } = await png.toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const DecodeParms = { Predictor: 15, Colors: channels, BitsPerComponent: 8, Columns: width };
  return { data: pixelChunks(data), width, height, entries: { Filter: 'FlateDecode', DecodeParms } };
}

/** The other way round: puts such rows back into a PNG file. */
function pngOf(pixels: Uint8Array, width: number, height: number, channels: 1 | 3): Buffer {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, channels === 1 ? 0 : 2], 8);
  const chunks = Object.entries({ IHDR: header, IDAT: pixels, IEND: Buffer.alloc(0) }).map(([type, data]) => {
    const content = Buffer.concat([Buffer.from(type), data]);
    const size = Buffer.alloc(4);
    const sum = Buffer.alloc(4);
    size.writeUInt32BE(data.length);
    sum.writeUInt32BE(crc32(content));
    return Buffer.concat([size, content, sum]);
  });
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1A\n', 'latin1'), ...chunks]);
}

function pixelChunks(png: Buffer): Buffer {
  const chunks: Buffer[] = [];
  for (let at = 8; at < png.length;) {
    const size = png.readUInt32BE(at);
    if (png.toString('latin1', at + 4, at + 8) === 'IDAT') chunks.push(png.subarray(at + 8, at + 8 + size));
    at += size + 12;
  }
  return Buffer.concat(chunks);
}

/** Puts the packed pixels in the picture's place; its colors and its transparency stay. */
export function replacePicture({ context }: PDFDocument, { ref, stream }: FilePicture, packed: PackedPicture): void {
  const dict = stream.dict.clone(context);
  for (const key of ['DecodeParms', 'Length', 'F', 'FFilter', 'FDecodeParms']) dict.delete(name(key));
  const { data, width, height, entries } = packed;
  const description = context.obj({ Width: width, Height: height, ...entries });
  for (const [key, value] of description.entries()) dict.set(key, value);
  context.assign(ref, PDFRawStream.of(dict, data));
}
