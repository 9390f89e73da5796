import {
  PDFDocument,
  PDFRawStream,
  concatTransformationMatrix,
  drawObject,
  popGraphicsState,
  pushGraphicsState,
} from '@cantoo/pdf-lib';
import sharp from 'sharp';
import type { Metadata, Sharp } from 'sharp';
import { DocumentError } from '../methods/method';
import { packAsJpeg, packLossless } from '../pictures/file-pictures';
import type { PackedPicture } from '../pictures/file-pictures';

/** In points. */
const A4 = [595.28, 841.89] as const;
/** From this resolution on, a picture counts as a scan, whose resolution tells the size of the paper. */
const SCANNER_DPI = 150;
const SCREEN_DPI = 96;
const MAX_PIXELS = 200e6;
const QUALITY = 92;

/** A document with a page for each picture of the file; of an animation, the first. */
export async function picturePages(bytes: Buffer, progress: (fraction: number) => void): Promise<Uint8Array> {
  const { pages = 1, format } = await metadataOf(bytes, 0);
  const count = format === 'gif' ? 1 : pages;
  const document = await PDFDocument.create();
  for (let index = 0; index < count; index += 1) {
    const about = await metadataOf(bytes, index);
    addPage(document, await pack(bytes, index, about), sizeOf(about));
    progress((index + 1) / count);
  }
  return document.save();
}

async function metadataOf(bytes: Buffer, page: number): Promise<Metadata> {
  const about = await sharp(bytes, { page, limitInputPixels: false })
    .metadata()
    .catch(() => {
      throw new DocumentError('DocumentFailed', 'The picture is damaged.');
    });
  const { width, height } = about;
  if (width * height <= MAX_PIXELS) return about;
  const detail = `The picture is too large: ${width} × ${height} pixels. Make it smaller than ${MAX_PIXELS / 1e6} million.`;
  throw new DocumentError('DocumentTooLarge', detail);
}

async function pack(bytes: Buffer, page: number, about: Metadata): Promise<PackedPicture & { isGray: boolean }> {
  const { format, width, height, orientation = 1, space, channels } = about;
  const isGray = space === 'b-w';
  // A photo that lies as it should comes into the document as it is.
  if (format === 'jpeg' && orientation === 1 && (isGray || channels === 3)) {
    return { data: bytes, width, height, entries: { Filter: 'DCTDecode' }, isGray };
  }
  const image = upright(bytes, page).toColourspace(isGray ? 'b-w' : 'srgb');
  const packed = await (format === 'jpeg' ? packAsJpeg(image, QUALITY) : packLossless(image)).catch(() => {
    throw new DocumentError('DocumentFailed', 'The picture is damaged.');
  });
  return { ...packed, isGray };
}

const upright = (bytes: Buffer, page: number): Sharp =>
  sharp(bytes, { page, limitInputPixels: MAX_PIXELS }).autoOrient().flatten({ background: '#fff' });

/** As large as the paper that was scanned; everything else as large as fits on a usual page. */
function sizeOf({ width, height, orientation = 1, density = SCREEN_DPI }: Metadata): [number, number] {
  const points = 72 / Math.max(density, SCREEN_DPI);
  const sides = orientation > 4 ? [height, width] : [width, height];
  const [across = 1, down = 1] = sides.map((side) => side * points);
  if (density >= SCANNER_DPI) return [across, down];
  const [short, long] = A4;
  const scale = across > down ? Math.min(1, long / across, short / down) : Math.min(1, short / across, long / down);
  return [across * scale, down * scale];
}

function addPage(document: PDFDocument, picture: PackedPicture & { isGray: boolean }, size: [number, number]): void {
  const { context } = document;
  const { data, width, height, entries, isGray } = picture;
  const dict = context.obj({
    ...{ Type: 'XObject', Subtype: 'Image', Width: width, Height: height },
    ...{ ColorSpace: isGray ? 'DeviceGray' : 'DeviceRGB', BitsPerComponent: 8 },
    ...entries,
  });
  const page = document.addPage(size);
  const name = page.node.newXObject('Picture', context.register(PDFRawStream.of(dict, data)));
  page.pushOperators(
    pushGraphicsState(),
    concatTransformationMatrix(size[0], 0, 0, size[1], 0, 0),
    drawObject(name),
    popGraphicsState(),
  );
}
