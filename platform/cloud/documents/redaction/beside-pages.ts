import { lib, scratch } from '../pdfium';
import type { PdfDocument } from '../pdfium';
import { plainLetters } from '../reading/page-text';
import type { BoundingBox } from '../reading/upright';

/** Height of a line in points; each letter is one point wide. */
const LINE = 10;
const PROPERTIES = ['Title', 'Author', 'Subject', 'Keywords'];
const MAX_BOOKMARKS = 10_000;

/**
 * What a document says about itself stands on no page. For a search it is written above the first one, each text on a
 * line of its own: so a hit there has a place like any other, and the place tells what has to go.
 */
export const textsBesidePages = (document: PdfDocument): string[] => [
  ...PROPERTIES.map((key) => readText((buffer, size) => lib.FPDF_GetMetaText(document.handle, key, buffer, size))),
  ...bookmarksOf(document),
];

export const placeBesidePages = (line: number, from: number, to: number): BoundingBox => [
  from,
  -(line + 1) * LINE,
  to - from,
  LINE - 1,
];

export const isBesidePages = ({ pageIndex, boundingBox }: { pageIndex: number; boundingBox: BoundingBox }): boolean =>
  pageIndex === 0 && boundingBox[1] <= -LINE && boundingBox[1] + boundingBox[3] < 0;

export const textAt = (texts: readonly string[], [x, y, width]: BoundingBox): string =>
  (texts[Math.round(-y / LINE) - 1] ?? '').slice(Math.round(x), Math.round(x + width));

function bookmarksOf({ handle }: PdfDocument): string[] {
  const titles: string[] = [];
  const waiting = [lib.FPDFBookmark_GetFirstChild(handle, 0)];
  // A damaged document may lead round in circles.
  while (waiting.length > 0 && titles.length < MAX_BOOKMARKS) {
    const bookmark = waiting.pop();
    if (!bookmark) continue;
    titles.push(readText((buffer, size) => lib.FPDFBookmark_GetTitle(bookmark, buffer, size)));
    waiting.push(lib.FPDFBookmark_GetNextSibling(handle, bookmark), lib.FPDFBookmark_GetFirstChild(handle, bookmark));
  }
  return titles;
}

/** The library first says how long a text is, with its end. */
function readText(read: (buffer: number, size: number) => number): string {
  const size = read(0, 0);
  return scratch(size + 2, (buffer) => {
    read(buffer, size);
    return plainLetters(lib.pdfium.UTF16ToString(buffer));
  });
}
