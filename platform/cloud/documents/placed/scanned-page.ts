import type { PdfPage } from '../pdfium';
import { figurePictures } from '../pictures/figure-pictures';
import type { Figure } from '../reading/blocks';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import { certainTexts } from './certain-texts';
import type { PackedPage } from './packed-pages';

/** What stands so far apart in the order of a page is no text that goes on. */
const FAR = 10_000;

/** What was read from a scan, on white paper, with what is left of it without these texts: its lines stay as they are. */
export async function scannedPage(
  { words: all, down, upright, pictures, drawings, grounds }: PageContent,
  usePage: <T>(use: (page: PdfPage) => T) => T,
): Promise<PackedPage> {
  const certain = new Set(certainTexts(all));
  const words = all.filter((word) => !word.isRead || certain.has(word));
  const { width, height } = upright;
  const scan: Figure = {
    kind: 'figure',
    ...{ x0: 0, y0: 0, x1: width, y1: height, words: [] },
    objects: [...pictures, ...drawings, ...grounds].flatMap(({ objects }) => objects),
    paper: { words, untouched: all.filter((word) => word.isRead && !certain.has(word)) },
  };
  // Texts on two sides of a line are two.
  const columnOf = ({ x0, y0, y1 }: Word): number =>
    down.filter(({ at, from, to }) => at < x0 && 2 * from < y0 + y1 && 2 * to > y0 + y1).length;
  const parted = words.map((word) => ({ ...word, order: word.order + FAR * columnOf(word) }));
  const left = await usePage((page) => figurePictures(page, upright, [scan]));
  return { width, height, words: parted, tables: [], pictures: [...left.values()], ground: { color: 'ffffff' } };
}
