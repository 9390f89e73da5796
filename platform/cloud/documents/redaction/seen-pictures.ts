import { PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { mapAtOnce } from '../at-once';
import { drawnPixels, packBits } from '../pictures/drawn-pixels';
import { filePictures, onlyFilter, replacePicture } from '../pictures/file-pictures';
import type { FilePicture } from '../pictures/file-pictures';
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
    const parts = seen.get(picture.ref);
    const plain = withoutRemarks(picture.stream);
    const isKept = plain && !parts?.parts.includes(0);
    if (!isKept) await writeAnew(document, picture, parts, masks.has(picture.ref) ? TRANSPARENT : WHITE);
    else if (plain !== picture.stream) document.context.assign(picture.ref, plain);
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

async function writeAnew(
  document: PDFDocument,
  picture: FilePicture,
  seen: SeenParts | undefined,
  blank: number,
): Promise<void> {
  const { image, isLossless, picture: plain } = await drawnPixels(document, picture);
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  for (let at = 0; seen && at < width * height; at += 1) {
    const column = Math.floor(((at % width) * seen.across) / width);
    const row = Math.floor((Math.floor(at / width) * seen.down) / height);
    if (!seen.parts[row * seen.across + column]) data.fill(blank, at * channels, (at + 1) * channels);
  }
  const left = sharp(data, { raw: info }).toColourspace(channels === 1 ? 'b-w' : 'srgb');
  const bits = channels === 1 ? packBits(plain, data) : undefined;
  replacePicture(document, plain, bits ?? (await pack(left, isLossless, QUALITY)));
}
