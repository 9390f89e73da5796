/*
 * Turns the first TIFF directory that states a width into a raster picture. `decode` yields only
 * the tags, and `decodeImage` then adds pixels, `width` and `height`, so the size is checked from
 * the tags between the two calls. Print colours are converted here, all others by the library.
 */
import { decode, decodeImage, toRGBA8 } from 'utif2';
import type { IFD } from 'utif2';
import { PdfError } from '../objects/types';
import { checkSize, rasterPicture } from './picture';
import type { Picture } from './picture';

const WIDTH = 't256';
const HEIGHT = 't257';
const COLORS = 't262';
const ORIENTATION = 't274';
const SAMPLES_PER_PIXEL = 't277';
const RESOLUTION = 't282';
const RESOLUTION_UNIT = 't296';

const CMYK = 5;
const CENTIMETRE = 3;

/** The first picture of a TIFF. */
export function readTiff(bytes: Buffer): Picture {
  const image = decode(bytes).find((each) => firstNumber(each, WIDTH) !== undefined);
  if (!image) throw new PdfError('The image is damaged');
  checkSize(firstNumber(image, WIDTH) ?? 0, firstNumber(image, HEIGHT) ?? 0);
  decodeImage(bytes, image);
  const { width, height } = image;
  const rgba = firstNumber(image, COLORS) === CMYK ? fromCmyk(image) : toRGBA8(image);
  const unit = firstNumber(image, RESOLUTION_UNIT) === CENTIMETRE ? 2.54 : 1;
  const resolution = firstNumber(image, RESOLUTION);
  const orientation = firstNumber(image, ORIENTATION) ?? 1;
  // A missing or zero resolution is passed on as it is, and `pointsOf` then assumes 72 per inch.
  const picture = rasterPicture({ width, height, rgba }, resolution && resolution * unit, orientation);
  // Swaps only the size on paper; the pixels stay as stored.
  return orientation >= 5 ? { ...picture, width: picture.height, height: picture.width } : picture;
}

function firstNumber(image: IFD, tag: string): number | undefined {
  // Tag values usually come as arrays, of which the first number counts.
  const value = image[tag];
  const first = Array.isArray(value) ? value[0] : value;
  return typeof first === 'number' ? first : undefined;
}

/** Converts print colours, which the TIFF library can do only in a browser. */
function fromCmyk(image: IFD): Uint8Array {
  const { data, width, height } = image;
  // Serves as the stride, so that extra channels after the fourth are skipped.
  const samples = firstNumber(image, SAMPLES_PER_PIXEL) ?? 4;
  const rgba = new Uint8Array(width * height * 4);
  for (let i = 0; i < width * height; i++) {
    const light = 255 - (data[i * samples + 3] ?? 0);
    for (let channel = 0; channel < 3; channel++) {
      // Black 51 leaves a light of 204; with cyan 51, red is 204 * 204 / 255, rounded to 163.
      rgba[i * 4 + channel] = Math.round(((255 - (data[i * samples + channel] ?? 0)) * light) / 255);
    }
    rgba[i * 4 + 3] = 255;
  }
  return rgba;
}
