/**
 * PDF without a screen. `surface` is what callers rely on; `objects` reads, repairs and writes what a file consists of,
 * `pages` knows what belongs to a page, and each larger job has a folder. PDFium only draws annotations that have no
 * picture of their own.
 *
 * The way of one operation, from bytes to bytes:
 * 1. `new Document(bytes)`: `openPdf` gives a `PdfFile`, which reads objects on demand; `readPages` lists its pages.
 * 2. `document.rotateRight(1)`: changes the page's dictionary in memory and declares that with `file.touch`.
 * 3. `document.save()`: `writePdf` follows all references from the catalogue (`reachableObjects`), copies untouched
 *    objects as they stand in the file, and writes only the others anew.
 *
 * Where pages go or a document is split, `Belongings` lays another `PdfFile` over the first: a part that sees only what
 * its own pages need. The document below stays as it is.
 */
export { Document } from './document';
export { PaxlinEngine } from './engine';
export { readPageSizes } from './page-sizes';
export { CustomContent } from './watermark';
export type * from './surface';
