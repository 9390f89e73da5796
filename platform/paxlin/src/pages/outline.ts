import type { PdfFile } from '../objects/pdf-file';
import { Ref } from '../objects/types';
import type { Dict, PdfValue } from '../objects/types';
import { leadsTo } from './destinations';
import type { Destinations } from './destinations';

/** The bookmarks directly under a node; a loop among them ends the list. */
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

/** Chains bookmarks under their parent. */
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

/** Removes bookmarks that lead to removed pages; one with living bookmarks below it stays as their heading. */
export function pruneOutline(file: PdfFile, destinations: Destinations, pages: ReadonlySet<number>): void {
  const root = file.catalog.get('Outlines');
  if (!(root instanceof Ref)) return;
  const seen = new Set<number>();
  const prune = (parent: Ref): void => {
    const node = file.dict(parent);
    if (!node || seen.has(parent.num)) return;
    seen.add(parent.num);
    const children = childrenOf(file, node);
    const alive = children.filter((ref) => {
      const item = file.dict(ref);
      if (!item) return false;
      prune(ref);
      if (!leadsTo(destinations.of(item), pages)) return true;
      item.delete('Dest');
      item.delete('A');
      file.touch(ref);
      return item.has('First');
    });
    if (alive.length === children.length) return;
    linkChildren(file, parent, alive);
    recount(file, parent);
  };
  prune(root);
}

/** Sets how many bookmarks below a node are on show; a negative count marks a closed one. */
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
