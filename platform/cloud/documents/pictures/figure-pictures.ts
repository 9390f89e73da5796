import sharp from 'sharp';
import { imageOf } from './drawing';
import type { PdfPage } from '../pdfium';
import type { Area } from '../reading/area';
import type { Upright } from '../reading/upright';

export interface FigurePicture extends Area {
  type: 'png' | 'jpg';
  data: Buffer;
}

const DPI = 200;
const MAX_PIXELS = 30e6;
/** In bytes: a larger picture is a photograph, which packs better as JPEG. */
const MAX_LOSSLESS = 200_000;

/** Cuts the figures out of the page as it is shown, so that everything that lies on them is there. */
export async function figurePictures(
  page: PdfPage,
  upright: Upright,
  figures: readonly Area[],
): Promise<FigurePicture[]> {
  if (figures.length === 0) return [];
  const dpi = Math.min(DPI, 72 * Math.sqrt(MAX_PIXELS / (page.width * page.height)));
  const scale = dpi / 72;
  const turns = (upright.turns - page.rotation + 4) % 4;
  const whole = imageOf(page.render(dpi)).rotate(turns * 90);
  const { data, info } = await whole.png({ compressionLevel: 0 }).toBuffer({ resolveWithObject: true });
  return Promise.all(
    figures.map(async (figure) => {
      const [left, right] = span(figure.x0, figure.x1, scale, info.width);
      const [top, bottom] = span(figure.y0, figure.y1, scale, info.height);
      // A drawing may reach far out of its page.
      const shown = { ...figure, x0: left / scale, x1: right / scale, y0: top / scale, y1: bottom / scale };
      const image = sharp(data).extract({ left, top, width: right - left, height: bottom - top });
      const png = await image.clone().png().toBuffer();
      if (png.length < MAX_LOSSLESS) return { ...shown, type: 'png', data: png };
      return { ...shown, type: 'jpg', data: await image.jpeg({ quality: 88 }).toBuffer() };
    }),
  );
}

/** In pixels, within the picture. */
function span(from: number, to: number, scale: number, limit: number): [number, number] {
  const start = Math.min(limit - 1, Math.max(0, Math.floor(from * scale)));
  return [start, Math.min(limit, Math.max(start + 1, Math.ceil(to * scale)))];
}
