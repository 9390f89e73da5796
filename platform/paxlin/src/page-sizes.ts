import { openPdf } from './objects/open';
import type { PdfFile } from './objects/pdf-file';
import { PdfError } from './objects/types';
import { readPages, shownSize, soundBox } from './pages/page-tree';
import type { Page } from './pages/page-tree';

interface PageSize {
  width: number;
  height: number;
}

/** The size of every page's MediaBox, in document order and before rotation. Empty when a page has none. */
export function readPageSizes(bytes: Uint8Array): PageSize[] {
  return measure(bytes, sizeOf);
}

/** The size of every page as a viewer shows it, in document order. */
export function readShownSizes(bytes: Uint8Array): PageSize[] {
  return measure(bytes, shownSize);
}

function measure(bytes: Uint8Array, sizeOfPage: (file: PdfFile, page: Page) => PageSize | null): PageSize[] {
  try {
    const file = openPdf(bytes);
    const { pages } = readPages(file);
    const sizes = pages.map((page) => sizeOfPage(file, page)).filter((size) => size !== null);
    return sizes.length === pages.length ? sizes : [];
  } catch (error) {
    if (error instanceof PdfError) return [];
    throw error;
  }
}

function sizeOf(file: PdfFile, page: Page): PageSize | null {
  const box = soundBox(file, page, 'MediaBox');
  if (!box) return null;
  const [left, bottom, right, top] = box;
  return { width: right - left, height: top - bottom };
}
