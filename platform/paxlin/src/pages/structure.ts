import type { PdfFile } from '../objects/pdf-file';
import { Dict, Ref } from '../objects/types';
import type { PdfString, PdfValue } from '../objects/types';
import { nameTree, numberTree, readNameTree, readNumberTree } from './name-tree';
import type { TreeEntry } from './name-tree';
import { EVERY_PAGE, PagedTree, pushTo } from './paged-tree';
import type { Branches, TreeNode } from './paged-tree';
import type { Page } from './page-tree';

/** The accessibility structure. Like the pages, it may contain their text, so it must be split with them. */
export class Structure {
  readonly tree = new PagedTree();
  /** For each page, the entries that lead from keys in its content to structure elements. */
  readonly #parents = new Map<number, TreeEntry<number>[]>();
  readonly #ids = new Map<number, TreeEntry<PdfString>>();
  readonly #root: Dict | undefined;

  constructor(
    private readonly file: PdfFile,
    pages: readonly Page[],
  ) {
    this.#root = file.dict(file.catalog.get('StructTreeRoot'));
    if (!this.#root) return;
    this.#readElements(this.#root, pages[0]?.ref.num ?? EVERY_PAGE);
    // Reversed, since a page may be listed twice and its first place counts.
    const byKey = new Map(pages.toReversed().map(({ ref, dict }) => [file.number(dict.get('StructParents')), ref.num]));
    for (const entry of readNumberTree(file, this.#root.get('ParentTree'))) {
      const [key, elements] = entry;
      const own = byKey.get(key);
      for (const page of own === undefined ? this.#pagesOf(elements) : [own]) pushTo(this.#parents, page, entry);
    }
    for (const entry of readNameTree(file, this.#root.get('IDTree'))) {
      if (entry[1] instanceof Ref) this.#ids.set(entry[1].num, entry);
    }
  }

  /** Writes the remaining elements into `part`, which contains the remaining pages, and answers their root. */
  write(branches: Branches, pages: Iterable<number>, part: PdfFile): Ref {
    const kept = [...branches.values()].flat();
    for (const node of kept) this.#writeElement(node, branches.get(node) ?? [], part);
    const parents = new Map([...pages].flatMap((page) => this.#parents.get(page) ?? []));
    const ids = kept.map(({ ref }) => this.#ids.get(ref.num)).filter((entry) => entry !== undefined);
    const root = new Dict(this.#root);
    root.set(
      'K',
      (branches.get(undefined) ?? []).map(({ ref }) => ref),
    );
    root.set('ParentTree', part.add(numberTree([...parents])));
    if (root.has('IDTree')) root.set('IDTree', part.add(nameTree(ids)));
    // The root keeps its number, since the topmost elements refer to it.
    const ref = this.file.catalog.get('StructTreeRoot');
    if (!(ref instanceof Ref)) return part.add(root);
    part.replace(ref, root);
    return ref;
  }

  #readElements(root: Dict, firstPage: number): void {
    const { file, tree } = this;
    // An element without content or page, such as an empty table cell, belongs to the page of the content before it.
    let page = firstPage;
    const pending: { kid: PdfValue; parent: TreeNode | undefined }[] = [];
    const addKids = (dict: Dict, parent: TreeNode | undefined): void => {
      for (const kid of [...kidsOf(file, dict)].reverse()) pending.push({ kid, parent });
    };
    addKids(root, undefined);
    for (let next = pending.pop(); next; next = pending.pop()) {
      const { kid, parent } = next;
      const dict = file.dict(kid);
      // Only structure elements have the entry `S`; marked content and objects on the page don't.
      if (dict?.has('S') && kid instanceof Ref) {
        const node = tree.add(kid, parent);
        if (!node) continue;
        const stated = dict.get('Pg');
        if (kidsOf(file, dict).length === 0) tree.putOn(node, stated instanceof Ref ? stated.num : page);
        addKids(dict, node);
      } else if (parent) {
        const own = this.#pageOf(kid, file.dict(parent.ref));
        if (own === undefined) continue;
        page = own;
        tree.putOn(parent, page);
      }
    }
  }

  /** The page on which a piece of content is; undefined when the content was removed. */
  #pageOf(kid: PdfValue, element: Dict | undefined): number | undefined {
    const content = this.file.get(kid);
    const object = content instanceof Dict ? content.get('Obj') : undefined;
    if (content === null || (object instanceof Ref && !this.file.has(object.num))) return undefined;
    const page = (content instanceof Dict ? content.get('Pg') : undefined) ?? element?.get('Pg');
    return page instanceof Ref ? page.num : EVERY_PAGE;
  }

  #pagesOf(value: PdfValue): ReadonlySet<number> {
    const elements = this.file.array(value) ?? [value];
    return new Set(elements.flatMap((each) => (each instanceof Ref ? (this.tree.node(each.num)?.pages ?? []) : [])));
  }

  #writeElement(node: TreeNode, children: readonly TreeNode[], part: PdfFile): void {
    const dict = this.file.dict(node.ref);
    const kids = dict ? kidsOf(this.file, dict) : [];
    if (!dict || kids.length === children.length) return;
    const isLeft = (kid: PdfValue): boolean => {
      if (kid instanceof Ref && this.tree.node(kid.num)) return part.has(kid.num);
      const page = this.#pageOf(kid, dict);
      const object = this.file.dict(kid)?.get('Obj');
      const isObjectLeft = !(object instanceof Ref) || part.has(object.num);
      return page !== undefined && (page === EVERY_PAGE || part.has(page)) && isObjectLeft;
    };
    // Elements without own content may have very many children, so these aren't checked one by one.
    const left = node.pages.length === 0 ? children.map(({ ref }) => ref) : kids.filter(isLeft);
    if (left.length < kids.length) part.replace(node.ref, new Dict(dict).set('K', left));
  }
}

function kidsOf(file: PdfFile, element: Dict): readonly PdfValue[] {
  const kids = element.get('K');
  return file.array(kids) ?? (kids === undefined ? [] : [kids]);
}
