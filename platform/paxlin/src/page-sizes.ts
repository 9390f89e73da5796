import { openPdf } from './objects/open';
import { PdfError } from './objects/types';
import { box, fillGaps, readPages } from './pages/page-tree';

/** Every page's MediaBox in document order; empty for what is no readable PDF. */
export function readPageSizes(bytes: Uint8Array): { width: number; height: number }[] {
  try {
    const file = openPdf(bytes);
    return fillGaps(file, readPages(file)).map((page) => {
      const [left, bottom, right, top] = box(file, page, 'MediaBox');
      return { width: right - left, height: top - bottom };
    });
  } catch (error) {
    if (error instanceof PdfError) return [];
    throw error;
  }
}
