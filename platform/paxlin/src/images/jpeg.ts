/*
 * Collects the facts a PDF needs about a JPEG and embeds its bytes without decoding them.
 * `readFacts` walks through the segments up to the image data and leaves defaults for what it
 * doesn't find. `readJpeg` refuses the zeros left by a missing frame, converts the size to points
 * and returns a `Picture` that creates the image object only when `addTo` is called.
 */
import { Name, PdfError, Stream, dictOf, storedBytes } from '../objects/types';
import { checkSize, pointsOf } from './picture';
import type { Picture } from './picture';

interface JpegFacts {
  width: number;
  height: number;
  components: number;
  orientation: number;
  pixelsPerInch: number | undefined;
  /** Programs of one maker store the four print colours inverted, and sign that with a marker. */
  isInverted: boolean;
}

const END_OF_IMAGE = 0xd9;
const START_OF_SCAN = 0xda;
const JFIF = 0xe0;
const EXIF = 0xe1;
const ADOBE = 0xee;
/** Markers of tables, whose numbers lie among those of frames. */
const TABLES = [0xc4, 0xc8, 0xcc];
const ORIENTATION_TAG = 0x0112;

const COLOR_SPACES: Record<number, string> = { 1: 'DeviceGray', 3: 'DeviceRGB', 4: 'DeviceCMYK' };

/** A JPEG is embedded as it is: readers decode it themselves. */
export function readJpeg(bytes: Buffer): Picture {
  const facts = readFacts(bytes);
  const space = COLOR_SPACES[facts.components];
  if (space === undefined) throw new PdfError('The image is damaged');
  checkSize(facts.width, facts.height);
  // Orientations 5 to 8 include a quarter turn, so the size on paper is swapped: 3000 by 2000
  // pixels at 300 per inch become 480 by 720 points. `Width` and `Height` below still describe the
  // stored pixels.
  const isSideways = facts.orientation >= 5;
  const width = pointsOf(facts.width, facts.pixelsPerInch);
  const height = pointsOf(facts.height, facts.pixelsPerInch);
  return {
    width: isSideways ? height : width,
    height: isSideways ? width : height,
    orientation: facts.orientation,
    addTo: (file) => {
      const dict = dictOf({
        Type: Name.of('XObject'),
        Subtype: Name.of('Image'),
        Width: facts.width,
        Height: facts.height,
        ColorSpace: Name.of(space),
        BitsPerComponent: 8,
        Filter: Name.of('DCTDecode'),
      });
      // Maps each of the four channels from 1 down to 0, which undoes the inversion.
      if (facts.components === 4 && facts.isInverted) dict.set('Decode', [1, 0, 1, 0, 1, 0, 1, 0]);
      return file.add(new Stream(dict, storedBytes(bytes)));
    },
  };
}

function readFacts(bytes: Buffer): JpegFacts {
  const facts: JpegFacts = {
    width: 0,
    height: 0,
    components: 0,
    orientation: 1,
    pixelsPerInch: undefined,
    isInverted: false,
  };
  // Starts after the two bytes that open the file. The condition leaves room for a marker and its
  // length.
  for (let at = 2; at + 4 <= bytes.length;) {
    if (bytes[at] !== 0xff) {
      at++;
      continue;
    }
    const marker = bytes[at + 1] ?? 0;
    // Padding, and markers that have neither length nor content.
    if (marker === 0xff || marker === 0 || (marker >= 0xd0 && marker <= 0xd8)) {
      // After a fill byte only one byte is skipped, since the next 0xff may begin the real marker.
      at += marker === 0xff ? 1 : 2;
      continue;
    }
    if (marker === START_OF_SCAN || marker === END_OF_IMAGE) break;
    // The length counts its own two bytes but not the marker: a length of 16 leaves a body of 14.
    const body = bytes.subarray(at + 4, at + 2 + bytes.readUInt16BE(at + 2));
    at += 2 + Math.max(2, bytes.readUInt16BE(at + 2));
    const isFrame = marker >= 0xc0 && marker <= 0xcf && !TABLES.includes(marker);
    if (isFrame && body.length >= 6) {
      // A frame starts with one byte for the precision, then has height, width and the number of
      // components.
      facts.height = body.readUInt16BE(1);
      facts.width = body.readUInt16BE(3);
      facts.components = body[5] ?? 0;
    } else if (marker === JFIF && body.toString('latin1', 0, 5) === 'JFIF\0' && body.length >= 12) {
      const density = body.readUInt16BE(8);
      if (body[7] === 1) facts.pixelsPerInch = density;
      // Unit 2 is dots per centimetre: 118 become 299.72 per inch.
      if (body[7] === 2) facts.pixelsPerInch = density * 2.54;
    } else if (marker === EXIF && body.toString('latin1', 0, 6) === 'Exif\0\0') {
      facts.orientation = exifOrientation(body.subarray(6));
    } else if (marker === ADOBE && body.toString('latin1', 0, 5) === 'Adobe') facts.isInverted = true;
  }
  return facts;
}

function exifOrientation(tiff: Buffer): number {
  const isLittle = tiff.toString('latin1', 0, 2) === 'II';
  // Reads 0 beyond the end, so a wrong offset leads to no match instead of an exception.
  const short = (at: number): number =>
    at + 2 > tiff.length ? 0 : isLittle ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at);
  const directory = tiff.length < 8 ? 0 : isLittle ? tiff.readUInt32LE(4) : tiff.readUInt32BE(4);
  const count = short(directory);
  for (let i = 0; i < count; i++) {
    // Two bytes of count precede entries of 12 bytes, whose value is at offset 8. With the
    // directory at 8, the second entry starts at 22 and its value at 30.
    const entry = directory + 2 + i * 12;
    if (short(entry) !== ORIENTATION_TAG) continue;
    const orientation = short(entry + 8);
    return orientation >= 1 && orientation <= 8 ? orientation : 1;
  }
  return 1;
}
