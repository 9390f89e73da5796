import { PDFArray, PDFDict, PDFName, PDFNumber } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { dictsOf } from './all-objects';
import { SPOKEN } from './redact-page';

const name = (text: string): PDFName => PDFName.of(text);

/** Takes away what is read aloud in place of redacted content; `marks` are the numbers of that content by page. */
export function removeSpoken(document: PDFDocument, marks: ReadonlyMap<number, ReadonlySet<number>>): void {
  const pages = new Map([...marks].map(([index, numbers]) => [document.getPage(index).ref, numbers]));
  for (const element of dictsOf(document.context)) {
    if (!element.has(name('S')) || !holds(element, pages)) continue;
    // The elements around this one may say the same text as part of theirs.
    const seen = new Set<PDFDict>();
    for (
      let around: unknown = element;
      around instanceof PDFDict && !seen.has(around);
      around = around.lookup(name('P'))
    ) {
      seen.add(around);
      for (const key of SPOKEN) around.delete(name(key));
    }
  }
}

function holds(element: PDFDict, pages: ReadonlyMap<PDFRef, ReadonlySet<number>>): boolean {
  const page = element.get(name('Pg'));
  const children = element.lookup(name('K'));
  const list =
    children instanceof PDFArray ? Array.from({ length: children.size() }, (_, at) => children.lookup(at)) : [children];
  return list.some((child) => {
    const isReference = child instanceof PDFDict;
    // The element belongs to an annotation that was taken out.
    if (isReference && child.has(name('Obj')) && !child.lookup(name('Obj'))) return true;
    const number = isReference ? child.lookup(name('MCID')) : child;
    const place = (isReference && child.get(name('Pg'))) || page;
    return number instanceof PDFNumber && (pages.get(place as PDFRef)?.has(number.asNumber()) ?? false);
  });
}
