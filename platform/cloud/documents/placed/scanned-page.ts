import type { PdfPage } from '../pdfium';
import { figurePictures } from '../pictures/figure-pictures';
import type { Figure } from '../reading/blocks';
import type { PageContent } from '../reading/page-content';
import type { PackedPage } from './packed-pages';
import { textBoxesOf } from './text-boxes';
import type { Writer } from './text-boxes';

/** What was read from a scan, on white paper, with what is left of it without these texts: its lines stay as they are. */
export async function scannedPage(
  content: PageContent,
  usePage: <T>(use: (page: PdfPage) => T) => T,
  writer: Writer,
): Promise<PackedPage> {
  const { words, upright, pictures, drawings, grounds } = content;
  const { width, height } = upright;
  const scan: Figure = {
    kind: 'figure',
    ...{ x0: 0, y0: 0, x1: width, y1: height, words: [] },
    objects: [...pictures, ...drawings, ...grounds].flatMap(({ objects }) => objects),
    paper: { words },
  };
  const left = await usePage((page) => figurePictures(page, upright, [scan]));
  const boxes = textBoxesOf(words, content, writer);
  return { width, height, words, boxes, pictures: [...left.values()], ground: { color: 'ffffff' } };
}
