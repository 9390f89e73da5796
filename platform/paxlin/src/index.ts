/**
 * Changes PDF documents without showing them. `surface` defines what callers may use; `objects` reads, repairs and
 * writes the objects in a file; `pages` knows what belongs to a page; each larger operation has a folder of its own.
 * PDFium only draws annotations that have no appearance of their own.
 *
 * The steps of an operation:
 * 1. `new Document(bytes)`: `openPdf` gives a `PdfFile`, which reads objects on demand; `readPages` lists its pages.
 * 2. `document.rotateRight(1)`: changes the page's dictionary in memory and declares that with `file.touch`.
 * 3. `document.save()`: `writePdf` follows all references from the catalogue (`reachableObjects`), copies untouched
 *    objects as they stand in the file, and writes only the others anew.
 *
 * When pages are deleted or a document is split, `Belongings` makes another `PdfFile` on top of the first one, which
 * contains only what the remaining pages need. The document below stays unchanged.
 */
export { Document } from './document';
export { PaxlinEngine } from './engine';
export { readPageSizes, readShownSizes } from './page-sizes';
export { CustomContent } from './watermark';
export type * from './surface';
