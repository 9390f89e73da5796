import type { PdfPage } from '../pdfium';
import { figurePictures } from './figure-pictures';
import type { Figure } from '../reading/texts/blocks';
import { isPicture } from '../reading/pages/page-content';
import type { PageContent } from '../reading/pages/page-content';
import type { PackedPage } from './packed-page';
import { textBoxesOf } from './text-boxes';
import type { Writer } from './text-boxes';

const PAPER = { color: 'ffffff' };

/**
 * What was read from a scan, on white paper, with what is left of it without these texts; or the scan as it was, with its
 * words hidden over it.
 */
export async function scannedPage(
  content: PageContent,
  usePage: <T>(use: (page: PdfPage) => T) => T,
  writer: Writer,
): Promise<PackedPage> {
  const { words, upright, pictures, drawings, grounds } = content;
  const { width, height } = upright;
  const whole = { x0: 0, y0: 0, x1: width, y1: height };
  const isWhole = isPicture(content);
  const scan: Figure = {
    ...{ kind: 'figure', ...whole, words: [] },
    objects: [...pictures, ...drawings, ...grounds].flatMap(({ objects }) => objects),
    paper: { words: isWhole ? [] : words },
  };
  const left = [...(await usePage((page) => figurePictures(page, upright, [scan]))).values()];
  if (!isWhole) return { width, height, words, boxes: textBoxesOf(content, writer), pictures: left, ground: PAPER };
  const boxes = textBoxesOf(content, { ...writer, hasTables: false, faults: [whole] });
  return { width, height, words: [], boxes, pictures: [], ground: left[0] ?? PAPER };
}
