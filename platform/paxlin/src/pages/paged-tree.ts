import type { Ref } from '../objects/types';

export interface TreeNode {
  readonly ref: Ref;
  readonly parent: TreeNode | undefined;
  /** Higher than its parent's and those of the siblings in front of it. */
  readonly place: number;
  /** The pages that it is itself on, whatever its children are on. */
  readonly pages: number[];
}

/** Children in order by their parent; those at the top stand under undefined. */
export type Branches = ReadonlyMap<TreeNode | undefined, readonly TreeNode[]>;

/** Stands for a page where something belongs to the document as a whole. */
export const EVERY_PAGE = 0;

/**
 * Bookmarks, form fields or the accessibility structure, and on which pages they are. Read once, it tells for any pages
 * what stays with them, at a cost that depends on these pages alone.
 */
export class PagedTree {
  readonly #nodes = new Map<number, TreeNode>();
  readonly #byPage = new Map<number, TreeNode[]>();

  node(num: number): TreeNode | undefined {
    return this.#nodes.get(num);
  }

  /** Undefined for what the tree has already: it would only lead in a circle. */
  add(ref: Ref, parent: TreeNode | undefined): TreeNode | undefined {
    if (this.#nodes.has(ref.num)) return undefined;
    const node = { ref, parent, place: this.#nodes.size, pages: [] };
    this.#nodes.set(ref.num, node);
    return node;
  }

  /** A node stays while it, or one below it, is on a page that stays. */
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
