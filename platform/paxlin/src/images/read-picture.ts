/*
 * Picks a decoder by the first bytes of the input and returns a `Picture` that can later be added
 * to a document. SVG is text without a fixed signature, so it is tried last and only if the hint
 * names it. PNG and GIF are decoded here, the other kinds by their own modules. Errors of the
 * decoders reach the caller as `PdfError`.
 */
import { GifReader } from 'omggif';
import { PNG } from 'pngjs';
import { PdfError } from '../objects/types';
import { FileTypeHint } from '../surface';
import type { SdkEnumValue } from '../surface';
import { readBmp } from './bmp';
import { readJpeg } from './jpeg';
import { checkSize, rasterPicture } from './picture';
import type { Picture } from './picture';
import { readSvg } from './svg';
import { readTiff } from './tiff';

/** Reads an image by its content, since the file name may have a wrong extension. */
export function readPicture(input: Uint8Array, hint: SdkEnumValue): Picture {
  // Offset and length matter, since the input may be a section of a larger buffer.
  const bytes = Buffer.from(input.buffer, input.byteOffset, input.byteLength);
  const head = bytes.toString('latin1', 0, 8);
  try {
    if (head.startsWith('\xff\xd8\xff')) return readJpeg(bytes);
    if (head.startsWith('\x89PNG')) return readPng(bytes);
    if (head.startsWith('GIF8')) return readGif(bytes);
    if (head.startsWith('II*\0') || head.startsWith('MM\0*')) return readTiff(bytes);
    if (head.startsWith('BM')) return rasterPicture(readBmp(bytes));
    if (hint.value === FileTypeHint.svg.value) return readSvg(bytes);
  } catch (error) {
    // A crash of the SVG renderer is passed on unchanged, since the renderer is unusable afterwards.
    if (error instanceof PdfError || error instanceof WebAssembly.RuntimeError) throw error;
    // The decoders throw whatever they like, plain numbers included.
    throw new PdfError(`The image is damaged: ${error instanceof Error ? error.message : String(error)}`);
  }
  throw new PdfError('The image is damaged or of another kind than its name says');
}

function readPng(bytes: Buffer): Picture {
  // The signature has 8 bytes and the header chunk 25, so the sizes below can be read.
  if (bytes.length < 33) throw new PdfError('The image is damaged');
  // Checked before decoding, so that an oversized image is never unpacked.
  checkSize(bytes.readUInt32BE(16), bytes.readUInt32BE(20));
  const density = bytes.indexOf('pHYs', 0, 'latin1');
  // The name is followed by two densities of four bytes each and the unit, where 1 means metres.
  // 11811 pixels per metre are about 300 per inch.
  const isInMeters = density > 0 && bytes[density + 12] === 1;
  return rasterPicture(
    toRaster(PNG.sync.read(bytes)),
    isInMeters ? bytes.readUInt32BE(density + 4) * 0.0254 : undefined,
  );
}

function toRaster({ width, height, data }: { width: number; height: number; data: Buffer }) {
  return { width, height, rgba: data };
}

function readGif(bytes: Buffer): Picture {
  const reader = new GifReader(bytes);
  const { width, height } = reader;
  checkSize(width, height);
  const frame = reader.frameInfo(0);
  // A frame has a size of its own, apart from that of the whole picture.
  checkSize(frame.width, frame.height);
  // Starts out transparent, and stays so where the first frame doesn't reach.
  const rgba = new Uint8Array(width * height * 4);
  reader.decodeAndBlitFrameRGBA(0, rgba);
  return rasterPicture({ width, height, rgba });
}
