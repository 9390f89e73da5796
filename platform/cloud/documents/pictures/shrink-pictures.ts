import { PDFName, PDFStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import type { Sharp } from 'sharp';
import { mapAtOnce } from '../at-once';
import { filePictures, packAsJpeg, packLossless, readPixels, replacePicture } from './file-pictures';
import type { FilePicture, PackedPicture } from './file-pictures';
import { canBeLayered, replaceByLayers } from './scan-layers';
import type { ShownPicture } from './shown-pictures';

export interface PictureQuality {
  dpi: number;
  jpeg: number;
  /** Takes scans apart into letters and paper. */
  layers?: boolean;
}

const AT_ONCE = 3;
/** A picture is only replaced if that saves a tenth: less isn't worth another loss of quality. */
const MIN_GAIN = 0.9;

/** Writes each picture anew where that saves something; without `quality` nothing of it is lost. */
export async function shrinkPictures(
  document: PDFDocument,
  shown: ReadonlyMap<string, ShownPicture>,
  quality: PictureQuality | undefined,
  progress: (fraction: number) => void,
): Promise<void> {
  const pictures = filePictures(document);
  let done = 0;
  await mapAtOnce(pictures, AT_ONCE, async (picture) => {
    // A damaged one stays as it is; readers may still make something of it.
    await shrink(document, picture, shown.get(picture.key), quality).catch(() => undefined);
    progress((done += 1) / pictures.length);
  });
}

async function shrink(
  document: PDFDocument,
  picture: FilePicture,
  place: ShownPicture | undefined,
  quality: PictureQuality | undefined,
): Promise<void> {
  const pixels = readPixels(picture);
  if (!pixels) return;
  const { image, isLossless } = pixels;
  // What no page shows may be a mask, or shown by an annotation in any size.
  if (!isLossless && !(quality && place)) return;
  if (quality?.layers && place?.isScan && canBeLayered(picture)) {
    if (await replaceByLayers(document, picture, image)) return;
  }
  const isFree = quality && place && !hasMatte(picture);
  const resized = isFree ? resize(image, picture, (quality.dpi * place.longestSide) / 72) : image;
  const packed = await pack(resized, isLossless, place && quality);
  if (packed.data.length < picture.stream.contents.length * MIN_GAIN) replacePicture(document, picture, packed);
}

/** Such a picture is only shown as long as it has the size of its mask. */
function hasMatte({ stream }: FilePicture): boolean {
  const mask = stream.dict.lookup(PDFName.of('SMask'));
  return mask instanceof PDFStream && mask.dict.has(PDFName.of('Matte'));
}

function resize(image: Sharp, { width, height }: FilePicture, longestSide: number): Sharp {
  const scale = longestSide / Math.max(width, height);
  if (scale >= MIN_GAIN) return image;
  const [across, down] = [width, height].map((side) => Math.max(1, Math.round(side * scale)));
  // Some scanners write a page in strips: cut to their new shape, these would lose both ends.
  return image.resize(across, down, { fit: 'fill' });
}

/** As it packs best; with `quality`, photographs may lose a little. */
export async function pack(
  image: Sharp,
  isLossless: boolean,
  quality: PictureQuality | undefined,
): Promise<PackedPicture> {
  if (!quality) return packLossless(image);
  const jpeg = await packAsJpeg(image.clone(), quality.jpeg);
  if (!isLossless) return jpeg;
  // Diagrams and screenshots pack well without a loss, and suffer visibly from one; photographs are the opposite.
  const lossless = await packLossless(image);
  return lossless.data.length < jpeg.data.length * 3 ? lossless : jpeg;
}
