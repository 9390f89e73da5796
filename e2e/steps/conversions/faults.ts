import { strFromU8, unzipSync } from 'fflate';
import { PdfDocument } from '../../../platform/cloud/documents/pdfium';
import { figuresIn } from '../../../platform/cloud/documents/reading/texts/blocks';
import { documentTree } from '../../../platform/cloud/documents/reading/tree/document-tree';
import type { PageTree } from '../../../platform/cloud/documents/reading/tree/document-tree';
import { withoutOwner } from '../../../platform/cloud/documents/testing/owners';
import { readPage } from '../../../platform/cloud/documents/reading/pages/page-content';

/** Numbers of a result that its document doesn't have, as they are shown; those of pages may differ. */
export function inventedNumbers(document: string, result: string, pageCount: number): string[] {
  const known = new Set(numbersIn(document));
  return numbersIn(result).filter((number) => !known.has(number) && Number(number) > pageCount);
}

/** Only their figures: programs part thousands in their own way. */
const numbersIn = (text: string): string[] =>
  text
    .split(/[^\d.,'’\u00A0\u202F]+/u)
    .flatMap((number) => [number, ...number.split(/[\u00A0\u202F]/u)])
    .map((number) => number.replace(/\D/g, ''))
    .filter(Boolean);

/** What the tree of a document leaves out, and the pictures in it that a Word or Excel file lacks. */
export function lostThings(source: Buffer, result: Buffer, kind: string): string[] {
  const document = PdfDocument.open(source);
  const contents = Array.from({ length: document.pageCount }, (_, index) => document.page(index, readPage));
  const { pages } = documentTree(contents);
  document.close();
  // The service has read them first.
  if (pages.every(({ content }) => content.words.length === 0)) return [];
  const lost = pages
    .flatMap(withoutOwner)
    .map((thing) => `without an owner: ${'text' in thing ? String(thing.text) : 'picture'}`);
  const picturesOn = ({ parts, ground }: PageTree): number =>
    figuresIn(parts.flat().flatMap(({ blocks }) => blocks)).length + (ground && kind === 'docx' ? 1 : 0);
  const xml = Object.entries(unzipSync(result, { filter: ({ name }) => name.endsWith('.xml') })).map(([, part]) =>
    strFromU8(part),
  );
  const shown = xml.join('').match(/<(?:pic|xdr):pic>|<(?:pic|xdr):pic /g)?.length ?? 0;
  // In Word, one picture may show all that lies behind the texts of a page.
  const wanted = pages.reduce((sum, page) => sum + Math.min(kind === 'docx' ? 1 : Infinity, picturesOn(page)), 0);
  return shown < wanted ? [...lost, `${wanted - shown} pictures`] : lost;
}
