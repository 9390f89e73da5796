import { PDFDict, PDFName, PDFRawStream } from '@cantoo/pdf-lib';
import type { PDFDocument } from '@cantoo/pdf-lib';

const name = (text: string): PDFName => PDFName.of(text);

/** Only PDF/A-3 allows attachments of any type, and each needs a stated relationship to the document. */
export function settleAttachments(document: PDFDocument, conformance: string): void {
  const { catalog, context } = document;
  const names = catalog.lookup(name('Names'));
  if (!(names instanceof PDFDict) || !names.has(name('EmbeddedFiles'))) return;
  if (!conformance.startsWith('3')) {
    names.delete(name('EmbeddedFiles'));
    catalog.delete(name('AF'));
    return;
  }
  const files = context.enumerateIndirectObjects().flatMap(([ref, object]) => {
    if (!(object instanceof PDFDict) || !(object.lookup(name('EF')) instanceof PDFDict)) return [];
    describe(object);
    return [ref];
  });
  catalog.set(name('AF'), context.obj(files));
}

function describe(file: PDFDict): void {
  if (!file.has(name('AFRelationship'))) file.set(name('AFRelationship'), name('Unspecified'));
  const shownName = file.get(name('F'));
  if (shownName && !file.has(name('UF'))) file.set(name('UF'), shownName);
  const content = file.lookup(name('EF'), PDFDict).lookup(name('F'));
  if (!(content instanceof PDFRawStream) || content.dict.has(name('Subtype'))) return;
  content.dict.set(name('Subtype'), name('application/octet-stream'));
}
