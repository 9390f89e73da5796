import sharp from 'sharp';
import { DocumentError } from '../methods/method';
import type { PrintedPage } from './browser';

const MAX_SIDE = 10_000;

/** As a picture in a page, an SVG file can neither run scripts nor load anything. */
export async function svgPage(bytes: Buffer): Promise<PrintedPage> {
  const { width, height } = await sharp(bytes, { limitInputPixels: false })
    .metadata()
    .catch(() => {
      throw new DocumentError('DocumentFailed', 'The picture is damaged.');
    });
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
  const size = { width: Math.ceil(width * scale), height: Math.ceil(height * scale) };
  const html = `<style>body{margin:0}img{display:block;width:${size.width}px;height:${size.height}px}</style>
<img src="data:image/svg+xml;base64,${bytes.toString('base64')}">`;
  return { html, size };
}
