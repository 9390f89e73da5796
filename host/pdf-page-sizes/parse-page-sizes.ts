/** In points, 1/72 inch. */
export interface PageSize {
  width: number;
  height: number;
}

/** US Letter. */
export const FALLBACK_PAGE_SIZE: PageSize = { width: 612, height: 792 };

const SPACE = '[\\t-\\r \\xa0]';
const NUMBER = '([-.\\d]+)';
const MEDIA_BOX = new RegExp(
  `/MediaBox${SPACE}*\\[${SPACE}*${NUMBER}${SPACE}+${NUMBER}${SPACE}+${NUMBER}${SPACE}+${NUMBER}${SPACE}*\\]`,
  'g',
);

/**
 * The page sizes that stand readable in the bytes of a PDF, in the order of the file. For files that no parser can
 * read: boxes by reference or in compressed streams are missed. The page holds a copy that must agree.
 */
export function parsePageSizes(bytes: Uint8Array): PageSize[] {
  const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('latin1');
  const sizes: PageSize[] = [];
  for (const match of text.matchAll(MEDIA_BOX)) {
    const [x0 = NaN, y0 = NaN, x1 = NaN, y1 = NaN] = match.slice(1).map(Number.parseFloat);
    const [width, height] = [Math.abs(x1 - x0), Math.abs(y1 - y0)];
    if (Number.isNaN(width) || Number.isNaN(height)) continue;
    sizes.push(width && height ? { width, height } : { ...FALLBACK_PAGE_SIZE });
  }
  return sizes;
}
