import { PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { mapAtOnce } from '../at-once';
import { movedBox, shownPart } from '../page-objects';
import type { Box, PdfDocument } from '../pdfium';
import { filePictures, readPixels, replacePicture } from '../pictures/file-pictures';
import type { FilePicture } from '../pictures/file-pictures';
import { pack } from '../pictures/shrink-pictures';
import type { PictureQuality } from '../pictures/shrink-pictures';
import { picturesOf } from '../pictures/shown-pictures';
import { paintedObjects } from './painted-objects';
import { WHOLE, inverse } from './shared-pictures';

const WHITE = 0xff;
/** In pixels: nobody can read what is no higher, and many programs cut off as much by rounding. */
const SLIVER = 4;
const AT_ONCE = 3;

/** What these pages show of each picture, in its own space. */
export function seenParts(document: PdfDocument, pages: readonly number[]): Map<string, Box[]> {
  const seen = new Map<string, Box[]>();
  for (const index of pages)
    document.page(index, (page) => {
      for (const { key, matrix, object } of picturesOf(page)) {
        const back = inverse(matrix);
        const [[l, b, r, t], [left, bottom, right, top]] = [shownPart(object), page.box];
        const part: Box = [Math.max(l, left), Math.max(b, bottom), Math.min(r, right), Math.min(t, top)];
        const isSeen = part[0] < part[2] && part[1] < part[3];
        const parts = seen.get(key) ?? [];
        if (back && isSeen) parts.push(movedBox(part, back));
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
    const parts = painted.has(stream) ? [WHOLE] : seen.get(key);
    // Several pictures may share a mask.
    for (const layer of parts ? [stream, stream.dict.lookup(PDFName.of('SMask'))] : [])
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
  const { width, height } = picture;
  const places = parts.map(([left, bottom, right, top]) => ({
    x0: Math.max(0, Math.floor(left * width) - SLIVER),
    x1: Math.min(width, Math.ceil(right * width) + SLIVER),
    y0: Math.max(0, Math.floor((1 - top) * height) - SLIVER),
    y1: Math.min(height, Math.ceil((1 - bottom) * height) + SLIVER),
  }));
  if (places.some(({ x0, x1, y0, y1 }) => x0 === 0 && y0 === 0 && x1 === width && y1 === height)) return;
  const pixels = readPixels(picture);
  if (!pixels) return;
  const { data, info } = await pixels.image.raw().toBuffer({ resolveWithObject: true });
  // A JPEG file may have another size than the document tells.
  if (info.width !== width || info.height !== height) return;
  const rest = Buffer.alloc(data.length, WHITE);
  for (const { x0, x1, y0, y1 } of places)
    for (let y = y0; y < y1; y += 1) {
      const [from, to] = [x0, x1].map((x) => (y * width + x) * info.channels);
      data.copy(rest, from, from, to);
    }
  if (rest.equals(data)) return;
  const image = sharp(rest, { raw: info }).toColourspace(info.channels === 1 ? 'b-w' : 'srgb');
  replacePicture(document, picture, await pack(image, pixels.isLossless, quality));
}
