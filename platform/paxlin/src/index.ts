/**
 * PDF without a screen. `Document` is one open file; it delegates to `objects` (reading, repairing and writing what a
 * file consists of), `pages` (what belongs to a page) and a folder for each larger job. PDFium only draws annotations
 * that have no picture of their own. `surface` is what callers rely on.
 */
export { Document } from './document';
export { PaxlinEngine } from './engine';
export { readPageSizes } from './page-sizes';
export { CustomContent } from './watermark';
export type * from './surface';
