import type { BlockId } from '../models/block';

/**
 * Names that blocks used to have, and the id of the block each means now. Stored steps and runs keep the name they were
 * written with, so a block that gets a new name leaves its old one here.
 */
export const FORMER_BLOCK_NAMES: ReadonlyMap<string, BlockId> = new Map([
  ['Import Data', 'import-data'],
  ['OCR PDF', 'ocr-pdf'],
  ['Make searchable (OCR)', 'ocr-pdf'],
  ['Rotate PDF', 'rotate-pdf'],
  ['Delete Pages', 'delete-pages'],
  ['Set PDF Properties', 'set-pdf-properties'],
  ['Word/Excel/PPT to PDF', 'office-to-pdf'],
  ['PDF to Word/Excel/PPT', 'pdf-to-office'],
  ['PDF to Image', 'pdf-to-image'],
  ['HTML/CSV/RTF to PDF', 'misc-to-pdf'],
  ['Extract PII', 'extract-pii'],
  ['Extract Invoice', 'extract-invoice'],
  ['Extract Text Bounding Boxes', 'extract-text-bounding-boxes'],
  ['Extract Tables', 'extract-tables'],
  ['Extract Form Fields', 'extract-form-fields'],
  ['Extract PDF Properties', 'extract-pdf-properties'],
]);
