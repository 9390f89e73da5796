import { PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { imageOf, possibleDpi } from '../pictures/drawing';
import { lib } from '../pdfium';
import type { Box, Character, PdfDocument } from '../pdfium';
import { layText } from './hidden-text';
import { markAnnotations } from './annotations';
import { hides } from './regions';

const DPI = 200;
const EVERYWHERE: Box = [-1e9, -1e9, 1e9, 1e9];

/**
 * For pages that can't be taken apart safely: one picture of what `drawn` shows, black where the boxes are. If it gets
 * the page's `letters`, those that lie beside them can still be searched, and links lead on. Nothing else of the page
 * stays.
 */
export async function replaceByPicture(
  document: PDFDocument,
  index: number,
  drawn: PdfDocument,
  boxes: readonly Box[],
  letters?: readonly Character[],
): Promise<void> {
  const { picture, box, scale } = drawn.page(index, (page) => {
    // The page is drawn unturned, since the new one keeps its rotation.
    lib.FPDFPage_SetRotation(page.handle, 0);
    const dpi = possibleDpi(page, DPI);
    return { picture: page.render(dpi), box: page.box, scale: dpi / 72 };
  });
  const [left, bottom, right, top] = box;
  const black = boxes.map(([x0, y0, x1, y1]) => {
    const x = (x0 - left) * scale;
    const y = (top - y1) * scale;
    return `<rect x="${x}" y="${y}" width="${(x1 - x0) * scale}" height="${(y1 - y0) * scale}"/>`;
  });
  const cover = `<svg xmlns="http://www.w3.org/2000/svg" width="${picture.width}" height="${picture.height}">${black.join('')}</svg>`;
  const jpeg = await imageOf(picture)
    .composite([{ input: Buffer.from(cover) }])
    .jpeg({ quality: 85, chromaSubsampling: '4:4:4' })
    .toBuffer();

  const page = document.getPage(index);
  markAnnotations(page, [EVERYWHERE], letters ? 'Link' : undefined);
  page.node.delete(PDFName.of('Contents'));
  page.node.set(PDFName.of('Resources'), document.context.obj({}));
  const width = right - left;
  const height = top - bottom;
  page.drawImage(await document.embedJpg(jpeg), { x: left, y: bottom, width, height });
  if (!letters) return;
  const shown = letters.filter((letter) => !boxes.some((hidden) => hides(hidden, letter)));
  layText(document, index, shown);
}
