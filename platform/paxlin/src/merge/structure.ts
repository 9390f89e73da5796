/*
 * Appends one document's accessibility tree to another's while keeping content and structure tied
 * together. `nextStructureKey` must run before pages are copied, as its result is the shift that
 * the importer adds to the structure keys in them. `mergeStructure` adds the same shift to the
 * keys of the parent tree, so both sides still match.
 */
import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, Ref } from '../objects/types';
import { numberTree, readNumberTree } from '../pages/name-tree';
import type { Importer } from './importer';

/** The first free structure key; such keys tie content to the document's structure. */
export function nextStructureKey(file: PdfFile): number {
  const root = file.dict(file.catalog.get('StructTreeRoot'));
  if (!root) return 0;
  // Keys 0 to 4 give 5; an empty tree gives -1 and so 0.
  const used = readNumberTree(file, root.get('ParentTree')).reduce((last, [key]) => Math.max(last, key), -1);
  return Math.max(used + 1, file.number(root.get('ParentTreeNextKey')) ?? 0);
}

/** Puts the accessibility structure of the added pages behind the document's own. */
export function mergeStructure(importer: Importer): void {
  const { source, target, structureShift: shift } = importer;
  const sourceRef = source.catalog.get('StructTreeRoot');
  const theirs = source.dict(sourceRef);
  if (!theirs) return;
  const known = target.catalog.get('StructTreeRoot');
  const root =
    known instanceof Ref && target.dict(known) ? known : target.add(new Dict([['Type', Name.of('StructTreeRoot')]]));
  const ours = target.dict(root) ?? new Dict();
  // Must precede the copying of kids: they name the root as their parent, and would otherwise
  // bring the source's root along.
  if (sourceRef instanceof Ref) importer.assign(sourceRef, root);

  const kids = (file: PdfFile, dict: Dict) => {
    const value = dict.get('K');
    // `K` may hold a single element without an array around it.
    return file.array(value) ?? (value === undefined ? [] : [value]);
  };
  ours.set('K', [...kids(target, ours), ...kids(source, theirs).map((kid) => importer.copy(kid))]);
  const entries = readNumberTree(source, theirs.get('ParentTree')).map(
    ([key, value]) => [key + shift, importer.copy(value)] as const,
  );
  ours.set('ParentTree', target.add(numberTree([...readNumberTree(target, ours.get('ParentTree')), ...entries])));
  // With a shift of 5, the keys 0 and 2 became 5 and 7, so the next is 8. Without entries it stays
  // at the shift.
  ours.set('ParentTreeNextKey', entries.reduce((last, [key]) => Math.max(last, key), shift - 1) + 1);
  for (const key of ['RoleMap', 'ClassMap']) {
    const map = importer.copy(source.dict(theirs.get(key)) ?? null);
    // Where both explain a role, the document's own explanation stands.
    if (map instanceof Dict) ours.set(key, new Dict([...map, ...(target.dict(ours.get(key)) ?? [])]));
  }
  target.touch(root);
  target.catalog.set('StructTreeRoot', root);
  target.touchCatalog();
}
