import type { Ref } from '../objects/types';

export interface TreeNode {
  readonly ref: Ref;
  readonly parent: TreeNode | undefined;
  /** The node's position in the document; greater than that of its parent and of earlier siblings. */
  readonly place: number;
  /** The pages that the node itself is on, without those of its children. */
  readonly pages: number[];
}

/** The children of each node, in order; the topmost nodes are under undefined. */
export type Branches = ReadonlyMap<TreeNode | undefined, readonly TreeNode[]>;

/** Used instead of a page for what belongs to the whole document. */
export const EVERY_PAGE = 0;

/**
 * A tree of bookmarks, form fields or structure elements, with the pages that each node is on. Answers what stays with
 * a selection of pages, in a time that depends only on that selection.
 */
export class PagedTree {
  readonly #nodes = new Map<number, TreeNode>();
  readonly #byPage = new Map<number, TreeNode[]>();

  node(num: number): TreeNode | undefined {
    return this.#nodes.get(num);
  }

  /** Adds a node; undefined when the tree already contains it, which would make a circle. */
  add(ref: Ref, parent: TreeNode | undefined): TreeNode | undefined {
    if (this.#nodes.has(ref.num)) return undefined;
    const node = { ref, parent, place: this.#nodes.size, pages: [] };
    this.#nodes.set(ref.num, node);
    return node;
  }

  /** Puts a node on a page. The node and its parents are kept whenever that page is kept. */
  putOn(node: TreeNode, page: number): void {
    if (node.pages.includes(page)) return;
    node.pages.push(page);
    pushTo(this.#byPage, page, node);
  }

  keptWith(pages: Iterable<number>): Branches {
    const kept = new Set<TreeNode>();
    const branches = new Map<TreeNode | undefined, TreeNode[]>();
    for (const page of [EVERY_PAGE, ...pages]) {
      for (const onPage of this.#byPage.get(page) ?? []) {
        for (let node: TreeNode | undefined = onPage; node && !kept.has(node); node = node.parent) {
          kept.add(node);
          pushTo(branches, node.parent, node);
        }
      }
    }
    for (const siblings of branches.values()) siblings.sort((a, b) => a.place - b.place);
    return branches;
  }
}

export function pushTo<K, V>(lists: Map<K, V[]>, key: K, value: V): void {
  const list = lists.get(key);
  if (list) list.push(value);
  else lists.set(key, [value]);
}
