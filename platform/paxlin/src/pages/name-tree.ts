/*
 * Flattens name and number trees into lists of pairs, and builds single-node trees from such
 * lists. One walk reads both kinds and skips pairs whose key has the wrong type. Values stay
 * unresolved, so a reference remains a reference.
 */
import type { PdfFile } from '../objects/pdf-file';
import { Dict, PdfString } from '../objects/types';
import type { PdfValue } from '../objects/types';

export type TreeEntry<K> = readonly [key: K, value: PdfValue];

/** The entries of a name tree, in order. */
export function readNameTree(file: PdfFile, root: PdfValue | undefined): TreeEntry<PdfString>[] {
  return readTree(file, root, 'Names', (key) => (key instanceof PdfString ? key : undefined));
}

export function readNumberTree(file: PdfFile, root: PdfValue | undefined): TreeEntry<number>[] {
  return readTree(file, root, 'Nums', (key) => (typeof key === 'number' ? key : undefined));
}

function readTree<K>(
  file: PdfFile,
  root: PdfValue | undefined,
  leaves: string,
  toKey: (value: PdfValue) => K | undefined,
): TreeEntry<K>[] {
  const entries: TreeEntry<K>[] = [];
  const seen = new Set<Dict>();
  const pending = [root ?? null];
  while (pending.length > 0) {
    const node = file.dict(pending.pop());
    // Reading each node once also ends loops among the kids.
    if (!node || seen.has(node)) continue;
    seen.add(node);
    const pairs = file.array(node.get(leaves)) ?? [];
    for (let i = 0; i + 1 < pairs.length; i += 2) {
      const key = toKey(file.get(pairs[i]));
      if (key !== undefined) entries.push([key, pairs[i + 1] ?? null]);
    }
    // The stack pops the last kid first: A, B, C are pushed as C, B, A, so that A's whole subtree
    // comes before B.
    for (const kid of [...(file.array(node.get('Kids')) ?? [])].reverse()) pending.push(kid);
  }
  return entries;
}

/** A name tree with a single node. The names must be sorted, since readers use binary search. */
export function nameTree(entries: readonly TreeEntry<PdfString>[]): Dict {
  const sorted = [...entries].sort(([a], [b]) => Buffer.compare(a.bytes, b.bytes));
  // Flattens one level only, so a destination that is itself a list stays whole.
  return new Dict([['Names', sorted.flat()]]);
}

export function numberTree(entries: readonly TreeEntry<number>[]): Dict {
  return new Dict([['Nums', [...entries].sort(([a], [b]) => a - b).flat()]]);
}
