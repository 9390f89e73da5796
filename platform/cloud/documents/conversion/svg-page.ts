import sharp from 'sharp';
import { DocumentError } from '../method';
import type { PrintedPage } from './browser';
import { paperSize } from './paper-size';
import { roughText } from './text-encoding';

/** In pixels. */
const MAX_SIDE = 10_000;
const PIXELS = 96 / 72;
const NAMESPACE = 'xmlns="http://www.w3.org/2000/svg"';
/** A drawing that says how large it is on paper. */
const WITH_SIZE = /<svg[^>]*\swidth\s*=\s*["'][\d.]+(?:mm|cm|in|pt)/;

/** As a picture in a page, an SVG file can neither run scripts nor load anything. */
export async function svgPage(bytes: Buffer): Promise<PrintedPage> {
  const { width, height, ...about } = await sharp(bytes, { limitInputPixels: false })
    .metadata()
    .catch(() => {
      throw new DocumentError('DocumentFailed', 'The picture is damaged.');
    });
  const svg = roughText(bytes);
  const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
  const [across, down] = WITH_SIZE.test(svg)
    ? [width * scale, height * scale]
    : paperSize({ ...about, width, height, density: 96 }).map((side) => side * PIXELS);
  const size = { width: Math.ceil(across ?? 0), height: Math.ceil(down ?? 0) };
  // Other programs don't miss the namespace.
  const named = /<svg[^>]*\sxmlns\s*=/.test(svg) ? bytes : Buffer.from(svg.replace('<svg', `<svg ${NAMESPACE}`));
  const html = `<style>body{margin:0}img{display:block;width:${size.width}px;height:${size.height}px}</style>
<img src="data:image/svg+xml;base64,${named.toString('base64')}">`;
  return { html, size };
}
