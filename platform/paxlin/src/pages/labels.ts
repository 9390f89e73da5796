/*
 * Turns the label ranges of a document into one label per page and back. Single labels can be
 * joined or reordered like the pages themselves, while ranges depend on page positions.
 * `writeLabels` merges consecutive labels into ranges again.
 */
import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { numberTree, readNumberTree } from './name-tree';

/** The number that a viewer shows for a page, such as "iv" or "A-3". */
export interface PageLabel {
  readonly style: PdfValue;
  readonly prefix: PdfValue;
  readonly number: number;
}

/** One label for each page; undefined when the document has none of its own. */
export function readLabels(file: PdfFile, pageCount: number): PageLabel[] | undefined {
  const root = file.catalog.get('PageLabels');
  if (root === undefined) return undefined;
  // The loop below only moves forward through the ranges, so they must be in page order.
  const ranges = readNumberTree(file, root).sort(([a], [b]) => a - b);
  const labels: PageLabel[] = [];
  let next = 0;
  // Applies to pages before the first range: no style or prefix, counting from 1.
  let current = { start: 0, first: 1, style: null as PdfValue, prefix: null as PdfValue };
  for (let page = 0; page < pageCount; page++) {
    // If several ranges start at or before this page, the last one wins. Infinity ends the search
    // when none is left.
    for (; (ranges[next]?.[0] ?? Infinity) <= page; next++) {
      const range = file.dict(ranges[next]?.[1]) ?? new Dict();
      current = {
        start: page,
        first: file.number(range.get('St')) ?? 1,
        style: file.get(range.get('S')),
        prefix: file.get(range.get('P')),
      };
    }
    // For a range that starts at page 4 with number 10, page 6 gets 10 + 6 - 4 = 12.
    labels.push({ style: current.style, prefix: current.prefix, number: current.first + page - current.start });
  }
  return labels;
}

/** Joins the labels of two documents; pages without a label get the plain number that they had before. */
export function joinLabels(
  first: PageLabel[] | undefined,
  firstCount: number,
  second: PageLabel[] | undefined,
  secondCount: number,
): PageLabel[] | undefined {
  if (!first && !second) return undefined;
  const plain = (count: number): PageLabel[] =>
    Array.from({ length: count }, (_, index) => ({ style: Name.of('D'), prefix: null, number: index + 1 }));
  return [...(first ?? plain(firstCount)), ...(second ?? plain(secondCount))];
}

export function writeLabels(file: PdfFile, labels: readonly PageLabel[]): void {
  const ranges: [number, PdfValue][] = [];
  let last: PageLabel | undefined;
  for (const [page, label] of labels.entries()) {
    // Numbers 1, 2, 3, 1, 2 in one style give ranges at pages 0 and 3. Prefixes are compared as
    // objects, so equal but separate strings start a new range, which shows the same labels.
    const continues =
      last && last.style === label.style && last.prefix === label.prefix && last.number + 1 === label.number;
    last = label;
    if (continues) continue;
    const range = new Dict();
    if (label.style !== null) range.set('S', label.style);
    if (label.prefix !== null) range.set('P', label.prefix);
    // Left out for 1, which `readLabels` assumes when it is missing.
    if (label.number !== 1) range.set('St', label.number);
    ranges.push([page, range]);
  }
  file.catalog.set('PageLabels', file.add(numberTree(ranges)));
  file.touchCatalog();
}
