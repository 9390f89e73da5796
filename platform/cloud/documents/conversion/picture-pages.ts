/*
 * Turns a picture file into a PDF in which each picture fills a page of the size that `paperSize`
 * answers. `draw` takes one picture after another: it reads the metadata, has `pack` make the
 * image data and lets `addPage` place them. TIFF files can give several pages, all other formats
 * give one. Where sharp can't read a TIFF file, `picturePages` runs `draw` once more on what
 * `plainTiff` makes of it.
 */
import { readFile } from 'node:fs/promises';
import {
  PDFDocument,
  PDFName,
  PDFRawStream,
  concatTransformationMatrix,
  drawObject,
  popGraphicsState,
  pushGraphicsState,
} from '@cantoo/pdf-lib';
import sharp from 'sharp';
import type { Metadata, Sharp } from 'sharp';
import { DocumentError } from '../method';
import { packAsJpeg, packLossless } from '../pictures/file-pictures';
import { paperSize } from './paper-size';
import { partPages, plainTiff, tiffPages } from './tiff-pages';
import type { TiffPage } from './tiff-pages';

/**
 * `metadataOf` compares with it before anything is decoded, and `pack` gives it to sharp as the
 * limit. 20,000 × 10,000 pixels are just within it.
 */
const MAX_PIXELS = 200e6;
const QUALITY = 92;
const GRAY_SPACES: (string | undefined)[] = ['b-w', 'grey16'];

/** A picture as a PDF holds it. */
interface PackedPage {
  data: Buffer;
  /**
   * `ColorSpace` is required because `addPage` derives the number of color components from it.
   */
  entries: Record<string, string | number | Record<string, number | boolean>> & { ColorSpace: string };
  /** What its colors mean, where they aren't the usual ones. */
  profile?: Buffer;
}

/** A document with a page for each picture of the file; of an animation, the first. */
export async function picturePages(path: string, progress: (fraction: number) => void): Promise<Uint8Array> {
  const bytes = await readFile(path);
  return draw(bytes, progress).catch(async (error: unknown) => {
    // TIFF files begin with one of these two marks, depending on their byte order. A picture that
    // is too large raises another class of error and isn't tried again. In a second run,
    // `progress` begins anew.
    const isUnread = error instanceof DamagedPicture && /^(?:II|MM)/.test(bytes.toString('latin1', 0, 2));
    const plain = isUnread && (await plainTiff(path));
    if (!plain) throw error;
    return draw(plain, progress);
  });
}

async function draw(bytes: Buffer, progress: (fraction: number) => void): Promise<Uint8Array> {
  const { pages = 1, format } = await metadataOf(bytes, 0);
  const pictures: TiffPage[] = format === 'tiff' ? tiffPages(bytes, pages) : [{ index: 0 }];
  // With several pictures, `showOnly` is told the real index first, and the picture is then read
  // from the same `bytes` as page 0. So the pictures can't be packed side by side.
  const showOnly = pictures.length > 1 ? partPages(bytes) : undefined;
  const document = await PDFDocument.create();
  for (const [done, picture] of pictures.entries()) {
    showOnly?.(picture.index);
    const page = showOnly ? { ...picture, index: 0 } : picture;
    const about = await metadataOf(bytes, page.index);
    addPage(document, await pack(bytes, page, about), paperSize(about, picture.resolution));
    progress((done + 1) / pictures.length);
  }
  return document.save();
}

/**
 * A class of its own lets `picturePages` tell unreadable data from other document errors.
 */
class DamagedPicture extends DocumentError {
  constructor() {
    super('DocumentFailed', 'The picture is damaged.');
  }
}

const raiseDamaged = (): never => {
  throw new DamagedPicture();
};

async function metadataOf(bytes: Buffer, page: number): Promise<Metadata> {
  // With sharp's own limit, a large picture would fail here and be reported as damaged; the check
  // below can name its size instead.
  const about = await sharp(bytes, { page, limitInputPixels: false }).metadata().catch(raiseDamaged);
  const { width, height } = about;
  if (width * height <= MAX_PIXELS) return about;
  const detail = `The picture is too large: ${width} × ${height} pixels. Make it smaller than ${MAX_PIXELS / 1e6} million.`;
  throw new DocumentError('DocumentTooLarge', detail);
}

/** A photo that lies as it should comes into the document as it is. */
async function pack(bytes: Buffer, { index, isJpeg }: TiffPage, about: Metadata): Promise<PackedPage> {
  const { format, width, height, orientation = 1, space, channels, icc } = about;
  // Cameras take some liberty with their format. Of TIFF files, what can't be read is no more than a warning.
  const failOn = format === 'tiff' ? 'warning' : 'error';
  const image = sharp(bytes, { page: index, limitInputPixels: MAX_PIXELS, failOn });
  const isGray = GRAY_SPACES.includes(space);
  const ColorSpace = isGray ? 'DeviceGray' : 'DeviceRGB';
  const size = { Width: width, Height: height };

  // Only the bare JPEG data count in a PDF, not the orientation in their Exif part, so a turned
  // picture has to be encoded again. So does one with four channels, such as CMYK.
  if (format === 'jpeg' && orientation === 1 && (isGray || channels === 3)) {
    // The bytes go into the PDF without being decoded, so damage would otherwise go unnoticed.
    await checkPixels(image);
    const entries = { ...size, ColorSpace, BitsPerComponent: 8, Filter: 'DCTDecode' };
    // Most phones see more colors than a screen has by default.
    const isForThese = icc?.toString('latin1', 16, 20) === (isGray ? 'GRAY' : 'RGB ');
    // Bytes 16 to 19 of an ICC profile name its color space. One for another space wouldn't match
    // the number of components in `addPage` and is left out.
    return { data: bytes, entries, ...(isForThese ? { profile: icc } : {}) };
  }
  // Turning comes first, then transparent parts become white, since only the color channels go
  // into the PDF. The color space has to agree with `ColorSpace` above.
  const upright = image
    .autoOrient()
    .flatten({ background: '#fff' })
    .toColourspace(isGray ? 'b-w' : 'srgb');
  const packing = format === 'jpeg' || isJpeg ? packAsJpeg(upright, QUALITY) : packLossless(upright);
  const { data, entries, ...turned } = await packing.catch(raiseDamaged);
  // The size is that of the result: a picture of 4000 × 3000 that lies on its side is 3000 × 4000
  // by now. What the packing says in `entries` comes last and wins.
  return { data, entries: { Width: turned.width, Height: turned.height, ColorSpace, BitsPerComponent: 8, ...entries } };
}

/** Reads all of them; a file that was cut off has a fine beginning. */
async function checkPixels(image: Sharp): Promise<void> {
  // Scaling down to 8 × 8 needs the whole picture as input but keeps the output tiny. The clone
  // leaves `image` as it is.
  await image.clone().resize(8, 8, { fit: 'fill' }).raw().toBuffer().catch(raiseDamaged);
}

function addPage(document: PDFDocument, { data, entries, profile }: PackedPage, size: [number, number]): void {
  const { context } = document;
  const dict = context.obj({ Type: 'XObject', Subtype: 'Image', ...entries });
  if (profile) {
    const N = entries.ColorSpace === 'DeviceGray' ? 1 : 3;
    const stream = context.register(context.flateStream(profile, { N, Alternate: entries.ColorSpace }));
    // Replaces the plain name of the color space, which stays in the profile's stream as the
    // alternate for programs that don't use the profile.
    dict.set(PDFName.of('ColorSpace'), context.obj(['ICCBased', stream]));
  }
  const page = document.addPage(size);
  const name = page.node.newXObject('Picture', context.register(PDFRawStream.of(dict, data)));
  // A PDF draws an image into a square of one by one unit, and the matrix stretches it to the
  // page. Saving and restoring the state keeps the matrix from anything drawn later.
  page.pushOperators(
    pushGraphicsState(),
    concatTransformationMatrix(size[0], 0, 0, size[1], 0, 0),
    drawObject(name),
    popGraphicsState(),
  );
}
