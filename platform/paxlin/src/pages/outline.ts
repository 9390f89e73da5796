import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, Ref, dictOf } from '../objects/types';
import type { PdfValue } from '../objects/types';
import type { Destinations } from './destinations';
import { EVERY_PAGE, PagedTree } from './paged-tree';
import type { Branches, TreeNode } from './paged-tree';

/** The entries through which a bookmark refers to its neighbours and children. */
const LINKS = ['First', 'Last', 'Count', 'Prev', 'Next'];

/** The bookmarks directly below a node; the list ends where a bookmark would repeat. */
export function childrenOf(file: PdfFile, node: Dict): Ref[] {
  const children: Ref[] = [];
  const seen = new Set<number>();
  let next: PdfValue | undefined = node.get('First');
  while (next instanceof Ref && !seen.has(next.num)) {
    const item = file.dict(next);
    if (!item) break;
    seen.add(next.num);
    children.push(next);
    next = item.get('Next');
  }
  return children;
}

/** Makes bookmarks the children of a parent, in this order. */
export function linkChildren(file: PdfFile, parent: Ref, children: readonly Ref[]): void {
  const node = file.dict(parent);
  if (!node) return;
  const first = children[0];
  const last = children.at(-1);
  if (first && last) node.set('First', first).set('Last', last);
  else for (const key of ['First', 'Last', 'Count']) node.delete(key);
  file.touch(parent);
  for (const [index, ref] of children.entries()) {
    const item = file.dict(ref);
    if (!item) continue;
    item.set('Parent', parent).delete('Prev');
    item.delete('Next');
    const previous = children[index - 1];
    const next = children[index + 1];
    if (previous) item.set('Prev', previous);
    if (next) item.set('Next', next);
    file.touch(ref);
  }
}

/** Reads all bookmarks and the pages that they lead to. */
export function readOutline(file: PdfFile, destinations: Destinations, pages: ReadonlySet<number>): PagedTree {
  const tree = new PagedTree();
  const root = file.dict(file.catalog.get('Outlines'));
  const pending: { dict: Dict; node: TreeNode | undefined }[] = root ? [{ dict: root, node: undefined }] : [];
  for (let above = pending.pop(); above; above = pending.pop()) {
    for (const ref of childrenOf(file, above.dict)) {
      const dict = file.dict(ref);
      const node = tree.add(ref, above.node);
      if (!dict || !node) continue;
      pending.push({ dict, node });
      const [page] = destinations.of(dict) ?? [];
      if (page instanceof Ref && pages.has(page.num)) tree.putOn(node, page.num);
      // A bookmark that leads elsewhere stays with every page; a heading stays only if a bookmark below it stays.
      else if (!dict.has('First')) tree.putOn(node, EVERY_PAGE);
    }
  }
  return tree;
}

/** Writes the remaining bookmarks into `part`, which contains the remaining pages. */
export function writeOutline(file: PdfFile, destinations: Destinations, branches: Branches, part: PdfFile): Ref {
  const root = part.reserve();
  const below = new Map<TreeNode | undefined, Dict>();
  // From the last parent to the first, since a bookmark's count includes the bookmarks below its children.
  const parents = [...branches.keys()].sort((a, b) => (b?.place ?? -1) - (a?.place ?? -1));
  for (const parent of parents) {
    const children = branches.get(parent) ?? [];
    let shown = 0;
    for (const [index, child] of children.entries()) {
      const stored = file.dict(child.ref) ?? new Dict();
      const dict = destinations.withPage(stored) ?? new Dict(stored);
      const [page] = destinations.of(dict) ?? [];
      const isHeading = page instanceof Ref && !part.has(page.num);
      for (const key of [...LINKS, ...(isHeading ? ['Dest', 'A'] : [])]) dict.delete(key);
      dict.set('Parent', parent?.ref ?? root);
      const previous = children[index - 1];
      const next = children[index + 1];
      if (previous) dict.set('Prev', previous.ref);
      if (next) dict.set('Next', next.ref);
      for (const [key, value] of below.get(child) ?? []) dict.set(key, value);
      part.replace(child.ref, dict);
      shown += 1 + Math.max(0, file.number(dict.get('Count')) ?? 0);
    }
    const isClosed = (file.number(file.dict(parent?.ref)?.get('Count')) ?? 0) < 0;
    const Count = isClosed ? -shown : shown;
    const first = children[0];
    const last = children.at(-1);
    if (first && last) below.set(parent, dictOf({ First: first.ref, Last: last.ref, Count }));
  }
  part.replace(root, new Dict([['Type', Name.of('Outlines')], ...(below.get(undefined) ?? [])]));
  return root;
}

/** Sets how many bookmarks below a node are visible; the count is negative when the node is closed. */
export function recount(file: PdfFile, ref: Ref): void {
  const node = file.dict(ref);
  if (!node) return;
  const children = childrenOf(file, node);
  const shown = children.reduce((sum, child) => {
    const below = file.number(file.dict(child)?.get('Count')) ?? 0;
    return sum + 1 + Math.max(0, below);
  }, 0);
  const isClosed = (file.number(node.get('Count')) ?? 0) < 0;
  if (shown > 0) node.set('Count', isClosed ? -shown : shown);
  else node.delete('Count');
  file.touch(ref);
}
