import type { PdfFile } from '../objects/pdf-file';
import { Dict, Ref } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { numberTree, readNumberTree } from './name-tree';
import type { Page } from './page-tree';

/** Removes the accessibility structure of pages that go: it may repeat their text. */
export function pruneStructure(file: PdfFile, removed: readonly Page[], annotations: readonly Ref[]): void {
  const root = file.dict(file.catalog.get('StructTreeRoot'));
  if (!root) return;
  const pages = new Set(removed.map(({ ref }) => ref.num));
  const objects = new Set(annotations.map(({ num }) => num));
  const keys = new Set<number>();
  for (const { dict } of removed) addKey(dict.get('StructParents'));
  for (const ref of annotations) addKey(file.dict(ref)?.get('StructParent'));
  const entries = readNumberTree(file, root.get('ParentTree'));
  const elements = new Map<number, Ref>();
  for (const [key, value] of entries) {
    if (!keys.has(key)) continue;
    for (const element of file.array(value) ?? [value]) if (element instanceof Ref) elements.set(element.num, element);
  }
  for (const element of elements.values()) strip(element);
  const alive = entries.filter(([key]) => !keys.has(key));
  root.set('ParentTree', file.add(numberTree(alive)));
  const ref = file.catalog.get('StructTreeRoot');
  if (ref instanceof Ref) file.touch(ref);

  function addKey(value: PdfValue | undefined): void {
    const key = file.number(value);
    if (key !== undefined) keys.add(key);
  }

  function strip(element: Ref): void {
    const dict = file.dict(element);
    if (!dict) return;
    const own = dict.get('Pg');
    const isOnRemovedPage = own instanceof Ref && pages.has(own.num);
    const isGone = (kid: PdfValue): boolean => {
      const value = file.get(kid);
      if (typeof value === 'number') return isOnRemovedPage;
      if (!(value instanceof Dict)) return true;
      const page = value.get('Pg') ?? own;
      const object = value.get('Obj');
      if (object instanceof Ref) return objects.has(object.num) || (page instanceof Ref && pages.has(page.num));
      return value.has('MCID') && page instanceof Ref && pages.has(page.num);
    };
    removeKids(element, dict, isGone);
    if (isOnRemovedPage && file.has(element.num)) dict.delete('Pg');
  }

  /** An element that holds nothing any more goes too, and so on upwards. */
  function removeKids(element: Ref, dict: Dict, isGone: (kid: PdfValue) => boolean): void {
    const kids = dict.get('K');
    const list = file.array(kids) ?? (kids === undefined ? [] : [kids]);
    const alive = list.filter((kid) => !isGone(kid));
    if (alive.length === list.length && list.length > 0) return;
    dict.set('K', alive);
    file.touch(element);
    if (alive.length > 0 || dict === root) return;
    const parent = dict.get('P');
    const above = file.dict(parent);
    file.remove(element);
    if (parent instanceof Ref && above) {
      removeKids(parent, above, (kid) => kid instanceof Ref && kid.num === element.num);
    }
  }
}
