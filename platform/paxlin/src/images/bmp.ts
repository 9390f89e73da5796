/*
 * Decodes a BMP into RGBA rows from the top down. Size, depth, compression and the extent of the
 * rows are checked before any pixel is read. Up to 8 bits a pixel is an index into the palette, 24
 * bits are copied with their bytes reversed, and 16 and 32 bits are split by channel masks.
 */
import { PdfError } from '../objects/types';
import { checkSize } from './picture';
import type { Raster } from './picture';

const BITFIELDS = 3;

/** Reads uncompressed bitmaps of every depth. */
export function readBmp(bytes: Buffer): Raster {
  if (bytes.length < 54) throw new PdfError('The image is damaged');
  const headerSize = bytes.readUInt32LE(14);
  if (headerSize < 40) throw new PdfError('This kind of bitmap is not supported');
  const width = bytes.readInt32LE(18);
  const signedHeight = bytes.readInt32LE(22);
  const height = Math.abs(signedHeight);
  checkSize(width, height);
  const depth = bytes.readUInt16LE(28);
  const compression = bytes.readUInt32LE(30);
  const isPacked = compression !== 0 && compression !== BITFIELDS;
  if (isPacked || ![1, 4, 8, 16, 24, 32].includes(depth)) throw new PdfError('This kind of bitmap is not supported');

  // Rows are padded to four bytes: 5 pixels of 24 bits are 120 bits, which take 16 bytes.
  const rowBytes = Math.ceil((width * depth) / 32) * 4;
  const start = bytes.readUInt32LE(10);
  if (start + rowBytes * height > bytes.length) throw new PdfError('The image is damaged');
  const palette = 14 + headerSize;
  const masks = channelMasks(bytes, depth, compression === BITFIELDS, headerSize);
  const rgba = new Uint8Array(width * height * 4);
  let hasAlpha = false;
  for (let y = 0; y < height; y++) {
    // Rows are stored from the bottom upwards unless the height is negative.
    const row = start + rowBytes * (signedHeight > 0 ? height - 1 - y : y);
    for (let x = 0; x < width; x++) {
      const target = (y * width + x) * 4;
      if (depth <= 8) {
        const bit = x * depth;
        // The leftmost pixel sits in the highest bits. At depth 4, x = 1 gives bit 4 and a shift
        // of 0, which selects the lower half of the byte.
        const index = ((bytes[row + (bit >> 3)] ?? 0) >> (8 - depth - (bit & 7))) & ((1 << depth) - 1);
        const color = palette + index * 4;
        // Palette entries are four bytes long and start with blue, so the channels are read
        // backwards.
        for (let channel = 0; channel < 3; channel++) rgba[target + channel] = bytes[color + 2 - channel] ?? 0;
      } else if (depth === 24) {
        for (let channel = 0; channel < 3; channel++) rgba[target + channel] = bytes[row + x * 3 + 2 - channel] ?? 0;
      } else {
        const pixel = depth === 16 ? bytes.readUInt16LE(row + x * 2) : bytes.readUInt32LE(row + x * 4);
        masks.forEach((mask, channel) => (rgba[target + channel] = scaled(pixel, mask)));
        // A single value other than 0 is enough to keep the whole transparency channel.
        hasAlpha ||= rgba[target + 3] !== 0;
      }
    }
  }
  // Many programs write 0 into the transparency channel although the image is opaque.
  if (!hasAlpha) for (let i = 3; i < rgba.length; i += 4) rgba[i] = 255;
  return { width, height, rgba };
}

function channelMasks(bytes: Buffer, depth: number, isStated: boolean, headerSize: number): number[] {
  if (!isStated) return depth === 16 ? [0x7c00, 0x03e0, 0x001f, 0] : [0xff0000, 0xff00, 0xff, 0xff000000];
  // Stated masks start at byte 54, after 14 + 40 bytes of headers; the fourth is read only if the
  // header is long enough to contain it.
  return [0, 1, 2, 3].map((channel) => (channel < 3 || headerSize >= 56 ? bytes.readUInt32LE(54 + channel * 4) : 0));
}

function scaled(pixel: number, mask: number): number {
  if (mask === 0) return 0;
  // Isolates the mask's lowest bit, by which values are shifted down. With mask 0x03e0 it is 0x20,
  // so pixel 0x0200 gives 16 of 31, which becomes 132 of 255.
  const lowest = (mask & -mask) >>> 0;
  return Math.round(((((pixel & mask) >>> 0) / lowest) * 255) / (mask / lowest));
}
