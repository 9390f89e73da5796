import type { ApiBlock, BlockId } from '@orvend/core-utils';

/** Descriptions for the library by block id, where the catalogue's are too long for a row. */
export const BLURBS: ReadonlyMap<BlockId, string> = new Map([
  ['pdf-to-pdfa', 'Archive-safe copies for long-term storage'],
  ['office-to-pdf', 'DOC, XLS, PPT and newer formats'],
  ['pdf-to-office', 'Make PDFs editable again'],
  ['image-to-pdf', 'JPG, PNG, TIFF, GIF or SVG'],
  ['pdf-to-image', 'Each page as a PNG or JPEG'],
  ['misc-to-pdf', 'Web pages, data and rich text'],
  ['rotate-pdf', 'Turn pages 90°, 180° or 270°'],
  ['extract-invoice', 'Supplier, totals and line items'],
  ['extract-tables', 'Tables from chosen pages'],
  ['extract-form-fields', 'Field names and filled-in values'],
  ['extract-pdf-properties', 'Page count, author, dates'],
]);

/** What a row of the library says below the step's name. */
export function libraryBlurb({ id, description }: Pick<ApiBlock, 'id' | 'description'>): string {
  return BLURBS.get(id) ?? description;
}
