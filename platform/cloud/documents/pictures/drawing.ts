import sharp from 'sharp';
import type { Sharp } from 'sharp';
import type { PdfPage, Picture } from '../pdfium';
import type { Area } from '../area';

/** A poster gets fewer dots to an inch instead of a picture that nobody can open. */
const MAX_PIXELS = 50e6;
const MAX_SIDE = 16_000;

export function possibleDpi({ width, height }: PdfPage, wanted: number): number {
  const across = width / 72;
  const down = height / 72;
  return Math.min(wanted, Math.sqrt(MAX_PIXELS / (across * down)), MAX_SIDE / Math.max(across, down));
}

/** Without the ends of its rows. */
export function imageOf({ data, width, height, stride, channels }: Picture): Sharp {
  const image = sharp(data, { raw: { width: stride / channels, height, channels } });
  const cut = image.extract({ left: 0, top: 0, width, height });
  return channels === 4 ? cut.removeAlpha() : cut.toColourspace('b-w');
}

/** All dots that an area touches on a page of this size: a drawing may reach far out of it. */
export function dotsOf(area: Area, scale: number, { width, height }: Pick<PdfPage, 'width' | 'height'>): Area {
  const span = (from: number, to: number, length: number): [number, number] => {
    const limit = Math.max(1, Math.round(length * scale));
    const start = Math.min(limit - 1, Math.max(0, Math.floor(from * scale)));
    return [start, Math.min(limit, Math.max(start + 1, Math.ceil(to * scale)))];
  };
  const [x0, x1] = span(area.x0, area.x1, width);
  const [y0, y1] = span(area.y0, area.y1, height);
  return { x0, y0, x1, y1 };
}

export const scaled = ({ x0, y0, x1, y1 }: Area, by: number): Area => ({
  ...{ x0: x0 * by, y0: y0 * by, x1: x1 * by, y1: y1 * by },
});
