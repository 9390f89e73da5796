/*
 * Rewrites each tree of names as one sorted list in its root. `entriesOf` gathers the pairs from
 * all levels, and `orderNames` sorts them and drops the levels below.
 */
import { PDFArray, PDFDict, PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';

const name = (text: string): PDFName => PDFName.of(text);

/** Sorts the trees of names anew: readers search them by order, which changed names have broken. */
export function orderNames({ catalog, context }: PDFDocument): void {
  const trees = catalog.lookup(name('Names'));
  const structure = catalog.lookup(name('StructTreeRoot'));
  const roots = [
    ...(trees instanceof PDFDict ? trees.keys().map((key) => trees.lookup(key)) : []),
    structure instanceof PDFDict ? structure.lookup(name('IDTree')) : undefined,
  ];
  for (const root of roots) {
    if (!(root instanceof PDFDict)) continue;
    // Compared byte by byte, since keys are strings of bytes and not text in some language.
    const entries = entriesOf(root).sort((a, b) => Buffer.compare(a.bytes, b.bytes));
    const names = context.obj([]);
    for (const { key, value } of entries) {
      names.push(key);
      names.push(value);
    }
    // The root now holds all names itself; with its old `Kids`, readers could still go down into
    // the unsorted nodes.
    for (const part of ['Kids', 'Limits']) root.delete(name(part));
    root.set(name('Names'), names);
  }
}

/** What a tree of names holds, in its order. */
export function entriesOf(root: PDFDict): { key: PDFObject; bytes: Uint8Array; value: PDFObject }[] {
  const seen = new Set<PDFObject>();
  const nodes: PDFObject[] = [root];
  // `nodes` grows while the loop runs, which walks the tree level by level. `seen` ends it where
  // `Kids` lead back to themselves.
  for (const node of nodes) {
    const children = node instanceof PDFDict ? node.lookup(name('Kids')) : undefined;
    if (!(children instanceof PDFArray) || seen.has(children)) continue;
    seen.add(children);
    // A child that can't be found is replaced by the array, which is no dictionary and is passed
    // over.
    for (let index = 0; index < children.size(); index += 1) nodes.push(children.lookup(index) ?? children);
  }
  return nodes.flatMap((node) => {
    const names = node instanceof PDFDict ? node.lookup(name('Names')) : undefined;
    if (!(names instanceof PDFArray)) return [];
    // Four items give the pairs at 0 and 2; a last key without a value falls away.
    return Array.from({ length: Math.floor(names.size() / 2) }, (_, index) => index * 2).flatMap((index) => {
      const key = names.lookup(index);
      // `get` keeps a reference as it is, while the `lookup` below only tests that it leads
      // somewhere.
      const value = names.get(index + 1);
      const isName = key instanceof PDFString || key instanceof PDFHexString;
      return isName && names.lookup(index + 1) ? [{ key, bytes: key.asBytes(), value }] : [];
    });
  });
}
