import { PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import type { OutputInfo } from 'sharp';
import { mapAtOnce } from '../at-once';
import { drawnPixels, packBits } from '../pictures/drawn-pixels';
import { filePictures, onlyFilter, replacePicture } from '../pictures/file-pictures';
import { plainJpeg } from '../pictures/plain-jpeg';
import { seenParts } from '../pictures/seen-parts';
import type { SeenParts } from '../pictures/seen-parts';
import { pack } from '../pictures/shrink-pictures';

const name = (text: string): PDFName => PDFName.of(text);
const AT_ONCE = 3;
/** For photographs that have to be packed again. */
const QUALITY = { dpi: Infinity, jpeg: 90 };
const WHITE = 0xff;
const TRANSPARENT = 0;

/**
 * Leaves nothing of the pictures but the pixels that somebody sees. All others are written anew: what was cut off or
 * covered, and what a file says beside its pixels, could be fetched by anybody.
 */
export async function keepSeenPixels(document: PDFDocument): Promise<void> {
  const seen = await seenParts(await document.save({ updateFieldAppearances: false }));
  const pictures = filePictures(document);
  const masks = new Set(pictures.map(({ stream }) => stream.dict.get(name('SMask'))));
  await mapAtOnce(pictures, AT_ONCE, async (picture) => {
    const { ref, stream } = picture;
    const parts = seen.get(ref);
    const plain = withoutRemarks(stream);
    if (plain && plain !== stream) document.context.assign(ref, plain);
    if (plain && !parts?.parts.includes(0)) return;
    const { image, isLossless, picture: drawn } = await drawnPixels(document, picture);
    const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
    const isCleared = parts && clearUnseen(data, info, parts, masks.has(ref) ? TRANSPARENT : WHITE);
    if (plain && !isCleared) return;
    const left = sharp(data, { raw: info }).toColourspace(info.channels === 1 ? 'b-w' : 'srgb');
    const bits = info.channels === 1 ? packBits(drawn, data) : undefined;
    replacePicture(document, drawn, bits ?? (await pack(left, isLossless, QUALITY)));
  });
}

/** Undefined where anything may stand beside the pixels. */
function withoutRemarks(stream: PDFRawStream): PDFRawStream | undefined {
  const packing = onlyFilter(stream.dict);
  if (packing === name('JPXDecode') || (stream.dict.has(name('Filter')) && !packing)) return undefined;
  if (packing !== name('DCTDecode')) return stream;
  const jpeg = plainJpeg(Buffer.from(stream.contents));
  return jpeg && PDFRawStream.of(stream.dict, jpeg);
}

/** Whether there was anything in the parts that nobody sees. */
function clearUnseen(
  pixels: Buffer,
  { width, height, channels }: OutputInfo,
  { across, down, parts }: SeenParts,
  blank: number,
): boolean {
  let isCleared = false;
  for (let at = 0; at < pixels.length; at += 1) {
    if (pixels[at] === blank) continue;
    const pixel = Math.floor(at / channels);
    const column = Math.floor(((pixel % width) * across) / width);
    const row = Math.floor((Math.floor(pixel / width) * down) / height);
    if (parts[row * across + column]) continue;
    pixels[at] = blank;
    isCleared = true;
  }
  return isCleared;
}
