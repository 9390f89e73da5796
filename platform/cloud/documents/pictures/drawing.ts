import sharp from 'sharp';
import type { Sharp } from 'sharp';
import type { PdfPage, Picture } from '../pdfium';

/** A poster gets fewer dots to an inch instead of a picture that nobody can open. */
const MAX_PIXELS = 50e6;
const MAX_SIDE = 16_000;

export function possibleDpi({ width, height }: PdfPage, wanted: number): number {
  const [across, down] = [width / 72, height / 72];
  return Math.min(wanted, Math.sqrt(MAX_PIXELS / (across * down)), MAX_SIDE / Math.max(across, down));
}

/** Without the ends of its rows. */
export function imageOf({ data, width, height, stride, channels }: Picture): Sharp {
  const image = sharp(data, { raw: { width: stride / channels, height, channels } });
  const cut = image.extract({ left: 0, top: 0, width, height });
  return channels === 4 ? cut.removeAlpha() : cut.toColourspace('b-w');
}
