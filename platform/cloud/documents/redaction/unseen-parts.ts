/*
 * Finds out which parts of each picture the given pages show, and paints the other pixels white in
 * the file. seenParts measures with pdfium, in a space where a picture goes from 0 to 1 both ways;
 * clearUnseen carries the outcome over to the pdf-lib document by the pictures' keys, so both must
 * be given the same document. A mask gets the parts of all pictures that use it, which is why
 * these are gathered before the first picture is changed.
 */
import { PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { mapAtOnce } from '../at-once';
import { movedBox, shownPart } from '../page-objects';
import type { Box, PdfDocument } from '../pdfium';
import { drawnPixels, packBits } from '../pictures/drawn-pixels';
import type { DrawnPicture } from '../pictures/drawn-pixels';
import { filePictures, readPixels, replacePicture } from '../pictures/file-pictures';
import type { FilePicture } from '../pictures/file-pictures';
import { pack } from '../pictures/shrink-pictures';
import type { PictureQuality } from '../pictures/shrink-pictures';
import { picturesOf } from '../pictures/shown-pictures';
import type { Area } from '../area';
import { paintedObjects } from './painted-objects';
import { WHOLE, inverse } from './shared-pictures';

const WHITE = 0xff;
/** In pixels: nobody can read what is no higher, and many programs cut off as much by rounding. */
const SLIVER = 4;
const AT_ONCE = 3;
const MASKS = ['SMask', 'Mask'].map((mask) => PDFName.of(mask));

/** What these pages show of each picture, in its own space. */
export function seenParts(document: PdfDocument, pages: readonly number[]): Map<string, Box[]> {
  const seen = new Map<string, Box[]>();
  for (const index of pages)
    document.page(index, (page) => {
      for (const { key, matrix, object } of picturesOf(page)) {
        const back = inverse(matrix);
        const [l, b, r, t] = shownPart(object);
        const [left, bottom, right, top] = page.box;
        const part: Box = [Math.max(l, left), Math.max(b, bottom), Math.min(r, right), Math.min(t, top)];
        const isSeen = part[0] < part[2] && part[1] < part[3];
        const parts = seen.get(key) ?? [];
        if (back && isSeen) parts.push(movedBox(part, back));
        // Set even when nothing is seen: an empty list has a drawn picture whitened throughout,
        // while one without an entry is left alone unless it is painted or serves as a mask.
        seen.set(key, parts);
      }
    });
  return seen;
}

/** Whitens what no page shows of a picture, such as what was cut off in a text program: anybody could fetch it. */
export async function clearUnseen(
  document: PDFDocument,
  seen: ReadonlyMap<string, readonly Box[]>,
  quality: PictureQuality,
): Promise<void> {
  const pictures = filePictures(document);
  const painted = paintedObjects(document);
  const shown = new Map<unknown, Box[]>();
  for (const { key, stream } of pictures) {
    // A painted picture counts as shown whole, whatever its clipped places say.
    const parts = painted.has(stream) ? [WHOLE] : seen.get(key);
    // Several pictures may share a mask.
    for (const layer of parts ? [stream, ...MASKS.map((mask) => stream.dict.lookup(mask))] : [])
      shown.set(layer, [...(shown.get(layer) ?? []), ...(parts ?? [])]);
  }
  await mapAtOnce(pictures, AT_ONCE, async (picture) => {
    const parts = shown.get(picture.stream);
    // A damaged one stays as it is: nobody can see it.
    if (parts) await clear(document, picture, parts, quality).catch(() => undefined);
  });
}

async function clear(
  document: PDFDocument,
  picture: FilePicture,
  parts: readonly Box[],
  quality: PictureQuality,
): Promise<void> {
  // Spares the decoding when a single part covers the picture. Parts that cover it only together
  // are caught further down, where the pixels turn out unchanged.
  if (placesOf(parts, picture).some((place) => isWhole(place, picture))) return;
  const known = await pixelsOf(picture);
  const { image, isLossless, picture: plain } = known ?? (await drawnPixels(document, picture));
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
  const rest = Buffer.alloc(data.length, WHITE);
  // Measured anew from the decoded size, on which the offsets of the rows depend.
  for (const { x0, x1, y0, y1 } of placesOf(parts, info))
    for (let y = y0; y < y1; y += 1) {
      const [from, to] = [x0, x1].map((x) => (y * info.width + x) * info.channels);
      data.copy(rest, from, from, to);
    }
  if (rest.equals(data)) return;
  const left = sharp(rest, { raw: info }).toColourspace(info.channels === 1 ? 'b-w' : 'srgb');
  const bits = !known && info.channels === 1 ? packBits(plain, rest) : undefined;
  replacePicture(document, plain, bits ?? (await pack(left, isLossless, quality)));
}

/** As the picture lies in the file. A JPEG file may have another size than the document tells. */
async function pixelsOf(picture: FilePicture): Promise<DrawnPicture | undefined> {
  const pixels = readPixels(picture);
  const size = await pixels?.image.metadata();
  return pixels && size?.width === picture.width && size.height === picture.height ? { ...pixels, picture } : undefined;
}

type Size = Pick<FilePicture, 'width' | 'height'>;

/**
 * From a space where y goes up to pixels whose rows go down. In a picture of 41 by 40, [0, 0, 1,
 * 0.25] gives x from 0 to 41 and y from 30 - 4 = 26 to 40, the ends not included. Rounding
 * outwards and the sliver keep rather too much than too little, and the limits hold it inside the
 * picture.
 */
const placesOf = (parts: readonly Box[], { width, height }: Size): Area[] =>
  parts.map(([left, bottom, right, top]) => ({
    x0: Math.max(0, Math.floor(left * width) - SLIVER),
    x1: Math.min(width, Math.ceil(right * width) + SLIVER),
    y0: Math.max(0, Math.floor((1 - top) * height) - SLIVER),
    y1: Math.min(height, Math.ceil((1 - bottom) * height) + SLIVER),
  }));

const isWhole = ({ x0, x1, y0, y1 }: Area, { width, height }: Size): boolean =>
  x0 === 0 && y0 === 0 && x1 === width && y1 === height;
