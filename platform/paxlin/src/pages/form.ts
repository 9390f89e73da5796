import type { PdfFile } from '../objects/pdf-file';
import { Dict, Ref } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { EVERY_PAGE, PagedTree } from './paged-tree';
import type { Branches, TreeNode } from './paged-tree';
import type { UsedResources } from './used-resources';

/** Reads all form fields and the pages that show them; `pagesOf` answers the pages of an annotation. */
export function readFields(
  file: PdfFile,
  pages: ReadonlySet<number>,
  pagesOf: (annotation: number) => readonly number[],
): PagedTree {
  const tree = new PagedTree();
  const fields = file.array(file.dict(file.catalog.get('AcroForm'))?.get('Fields')) ?? [];
  const pending = [{ kids: fields, parent: undefined as TreeNode | undefined }];
  for (let next = pending.pop(); next; next = pending.pop()) {
    for (const kid of next.kids) {
      const field = file.dict(kid);
      const node = field && kid instanceof Ref ? tree.add(kid, next.parent) : undefined;
      if (!field || !node) continue;
      const kids = file.array(field.get('Kids')) ?? [];
      if (kids.length > 0) {
        pending.push({ kids, parent: node });
        continue;
      }
      const stated = field.get('P');
      const listing = pagesOf(node.ref.num);
      for (const page of listing) tree.putOn(node, page);
      // Some fields are on no page, and some pages don't list a field that names them as its page.
      const isStated = stated instanceof Ref && pages.has(stated.num);
      if (listing.length === 0) tree.putOn(node, isStated ? stated.num : EVERY_PAGE);
    }
  }
  return tree;
}

/** Writes the form into `part`, with the remaining fields only. */
export function writeForm(file: PdfFile, branches: Branches, part: PdfFile, resources: UsedResources): Ref {
  for (const [parent, children] of branches) {
    const field = parent && file.dict(parent.ref);
    if (!field || file.array(field.get('Kids'))?.length === children.length) continue;
    part.replace(parent.ref, new Dict(field).set('Kids', refsOf(children)));
  }
  const form = new Dict(file.dict(file.catalog.get('AcroForm'))).set('Fields', refsOf(branches.get(undefined) ?? []));
  const fonts = resources.ofFields(form.get('DR'));
  if (fonts !== undefined) form.set('DR', fonts);
  // XFA is a second description of the form that repeats all values, also those of removed fields.
  form.delete('XFA');
  const order = file.array(form.get('CO'));
  if (order) {
    form.set(
      'CO',
      order.filter((field) => field instanceof Ref && part.has(field.num)),
    );
  }
  return part.add(form);
}

const refsOf = (nodes: readonly TreeNode[]): PdfValue[] => nodes.map(({ ref }) => ref);
