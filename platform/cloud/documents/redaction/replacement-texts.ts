import { PDFArray, PDFDict, PDFName, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';
import { contentOf } from '../drawn-names';

const name = (text: string): PDFName => PDFName.of(text);
/** How the library writes a piece of text together with what it stands for, maybe behind a change of its look. */
const REPLACED = /^(\/\w+ gs )?(\/\w+ <<.*\/ActualText.*>> BDC)\n(q .* Tr )(.+ T[jJ])( ET Q)\nEMC$/gm;

/**
 * Scripts that join their letters say beside them what they mean. Some readers look for its place where it ends, so it
 * has to end while the place still holds; else nobody finds the word.
 */
export function placeReplacements(document: PDFDocument, pages: Iterable<number>): void {
  const { context } = document;
  for (const index of pages) {
    const { node } = document.getPage(index);
    const contents = node.Contents();
    const drawn = node.Resources()?.lookup(name('XObject'));
    const parts = contents instanceof PDFArray ? contents.asArray() : [node.get(name('Contents'))];
    for (const ref of [...parts, ...(drawn instanceof PDFDict ? drawn.values() : [])]) {
      const stream = context.lookup(ref);
      if (!(ref instanceof PDFRef) || !(stream instanceof PDFRawStream)) continue;
      if (stream.dict.get(name('Subtype')) === name('Image')) continue;
      const content = contentOf(context, [stream]);
      const placed = content?.replace(REPLACED, '$1$3$2 $4 EMC$5');
      if (placed === undefined || placed === content) continue;
      const dict = stream.dict.clone(context);
      for (const key of ['Filter', 'DecodeParms']) dict.delete(name(key));
      context.assign(ref, PDFRawStream.of(dict, Buffer.from(placed, 'latin1')));
    }
  }
}
