import { PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { dictsOf } from './all-objects';
import { doom, isDoomed } from './annotations';
import { drawnStreams, readText } from './file-texts';

const name = (text: string): PDFName => PDFName.of(text);

/** What no page draws and no search can read may say everything once more: it leaves the document. */
export function removeUnsearchable(document: PDFDocument): void {
  const { context } = document;
  const drawn = drawnStreams(document);
  for (const [ref, stream] of context.enumerateIndirectObjects()) {
    if (stream instanceof PDFRawStream && !drawn.has(stream) && !readText(stream)) context.delete(ref);
  }
  // An attached file without content, and the mark on the page that would open it.
  const dicts = dictsOf(context);
  for (const dict of dicts) {
    const contents = dict.lookup(name('EF'));
    if (contents instanceof PDFDict && !contents.keys().every((key) => contents.lookup(key))) doom(dict);
  }
  for (const dict of dicts) {
    const file = dict.lookup(name('FS'));
    if (file instanceof PDFDict && isDoomed(file)) doom(dict);
  }
}
