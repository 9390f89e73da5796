import { deflateSync } from 'node:zlib';
import type { PdfFile } from '../objects/pdf-file';
import { Name, PdfError, Stream, dictOf, storedBytes } from '../objects/types';
import type { Ref } from '../objects/types';

/** An image that can be put on a page. */
export interface Picture {
  /** The image's own size on paper, in points. */
  readonly width: number;
  readonly height: number;
  /** How the stored picture has to be turned, as cameras note it (1 to 8); 1 when it stands upright. */
  readonly orientation: number;
  /** Adds the image to a document; `widthInPoints` is how large it is going to be. */
  addTo(file: PdfFile, widthInPoints: number): Ref;
}

/** Pixels from the top-left corner on, four bytes each. */
export interface Raster {
  readonly width: number;
  readonly height: number;
  readonly rgba: Uint8Array;
}

const MAX_PIXELS = 100_000_000;
const POINTS_PER_INCH = 72;

export function checkSize(width: number, height: number): void {
  if (!(width >= 1 && height >= 1)) throw new PdfError('The image is damaged');
  if (width * height > MAX_PIXELS) throw new PdfError('The image is too large');
}

/** An image's length in points; without a usable resolution it has 72 pixels per inch. */
export function pointsOf(pixels: number, pixelsPerInch: number | undefined): number {
  const isUsable = pixelsPerInch !== undefined && Number.isFinite(pixelsPerInch) && pixelsPerInch >= 10;
  return (pixels * POINTS_PER_INCH) / (isUsable ? pixelsPerInch : POINTS_PER_INCH);
}

export function rasterPicture(raster: Raster, pixelsPerInch?: number, orientation = 1): Picture {
  return {
    width: pointsOf(raster.width, pixelsPerInch),
    height: pointsOf(raster.height, pixelsPerInch),
    orientation,
    addTo: (file) => addRaster(file, raster),
  };
}

export function addRaster(file: PdfFile, { width, height, rgba }: Raster): Ref {
  const count = width * height;
  const colors = Buffer.allocUnsafe(count * 3);
  const alpha = Buffer.allocUnsafe(count);
  let isOpaque = true;
  for (let i = 0; i < count; i++) {
    colors[i * 3] = rgba[i * 4] ?? 0;
    colors[i * 3 + 1] = rgba[i * 4 + 1] ?? 0;
    colors[i * 3 + 2] = rgba[i * 4 + 2] ?? 0;
    alpha[i] = rgba[i * 4 + 3] ?? 255;
    isOpaque &&= alpha[i] === 255;
  }
  const image = (space: string, data: Buffer): Stream =>
    new Stream(
      dictOf({
        Type: Name.of('XObject'),
        Subtype: Name.of('Image'),
        Width: width,
        Height: height,
        ColorSpace: Name.of(space),
        BitsPerComponent: 8,
        Filter: Name.of('FlateDecode'),
      }),
      storedBytes(deflateSync(data)),
    );
  const picture = image('DeviceRGB', colors);
  if (!isOpaque) picture.dict.set('SMask', file.add(image('DeviceGray', alpha)));
  return file.add(picture);
}
