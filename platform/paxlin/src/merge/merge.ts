import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, Ref, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { nameTree, readNameTree } from '../pages/name-tree';
import { childrenOf, linkChildren, recount } from '../pages/outline';
import type { Page } from '../pages/page-tree';
import type { SdkInsertPdfOptions } from '../surface';
import { mergeForms } from './forms';
import { Importer } from './importer';
import { mergeLayers } from './layers';
import { mergeStructure, nextStructureKey } from './structure';

/** Copies all pages of `source` with everything that belongs to them, and answers the copies. */
export function importPages(
  target: PdfFile,
  source: PdfFile,
  pages: readonly Page[],
  options: SdkInsertPdfOptions,
): Page[] {
  const importer = new Importer(source, target, nextStructureKey(target), pages);
  // The other document's own catalogue must not be copied. All pages get their references first, since links use them.
  for (const frame of ['Root', 'Info']) assignFrame(importer, source.trailer.get(frame));
  assignFrame(importer, source.catalog.get('Pages'));
  const wantsAll = options.copyLinks && options.copyAnnotations && options.copyWidgets;
  const copies = pages.map((page) => {
    assignFrame(importer, page.dict.get('Parent'));
    const ref = target.add(null);
    importer.assign(page.ref, ref);
    return { ref, page };
  });
  const imported = copies.map(({ ref, page }) => {
    const own = new Dict([...page.inherited, ...page.dict]).set('Type', Name.of('Page'));
    own.delete('Parent');
    if (!options.addRotation) own.delete('Rotate');
    if (!wantsAll) {
      const annotations = source.array(own.get('Annots')) ?? [];
      const wanted = annotations.filter((each) => isWanted(source, each, options));
      own.set('Annots', wanted);
    }
    const dict = importer.copy(own);
    if (!(dict instanceof Dict)) throw new TypeError('A copied page is a dictionary');
    target.replace(ref, dict);
    return { ref, dict, inherited: new Dict() };
  });
  if (options.copyWidgets) mergeForms(importer, options.joinDuplicateWidgets);
  mergeOutlines(importer);
  mergeNames(importer);
  mergeFiles(importer);
  mergeLayers(importer);
  mergeStructure(importer);
  return imported;
}

function assignFrame(importer: Importer, value: PdfValue | undefined): void {
  if (value instanceof Ref) importer.assign(value, null);
}

function isWanted(source: PdfFile, annotation: PdfValue, options: SdkInsertPdfOptions): boolean {
  const subtype = source.dict(annotation)?.get('Subtype');
  if (isName(subtype, 'Link')) return options.copyLinks;
  return isName(subtype, 'Widget') ? options.copyWidgets : options.copyAnnotations;
}

function mergeOutlines(importer: Importer): void {
  const { source, target } = importer;
  const outline = source.dict(source.catalog.get('Outlines'));
  if (!outline) return;
  let root = target.catalog.get('Outlines');
  if (!(root instanceof Ref) || !target.dict(root)) {
    // Bookmarks refer to their parent, so it must be an object of its own and not a part of the catalogue.
    root = target.add(target.dict(root) ?? new Dict([['Type', Name.of('Outlines')]]));
    target.catalog.set('Outlines', root);
    target.touchCatalog();
  }
  const own = childrenOf(target, target.dict(root) ?? new Dict());
  const added = childrenOf(source, outline)
    .map((child) => importer.copy(child))
    .filter((child) => child instanceof Ref);
  linkChildren(target, root, [...own, ...added]);
  recount(target, root);
}

/** Joins the files that belong to each document as a whole, such as the data of an invoice. */
function mergeFiles(importer: Importer): void {
  const { source, target } = importer;
  const added = source.array(source.catalog.get('AF')) ?? [];
  if (added.length === 0) return;
  const own = target.array(target.catalog.get('AF')) ?? [];
  target.catalog.set('AF', [...own, ...added.map((each) => importer.copy(each))]);
  target.touchCatalog();
}

/** Joins both documents' attachments and scripts. Named destinations are left out, since copied links use none. */
function mergeNames(importer: Importer): void {
  const { source, target } = importer;
  // Viewers show the attachments of a portfolio in place of its pages, and so of all that were added.
  if (target.catalog.delete('Collection')) target.touchCatalog();
  const theirs = source.dict(source.catalog.get('Names'));
  const ours = new Dict(target.dict(target.catalog.get('Names')) ?? []);
  let isChanged = false;
  for (const key of theirs?.keys() ?? []) {
    if (key === 'Dests') continue;
    const entries = readNameTree(target, ours.get(key));
    const taken = new Set(entries.map(([name]) => name.bytes.toString('latin1')));
    for (const [name, value] of readNameTree(source, theirs?.get(key))) {
      let unique = name;
      for (let count = 2; taken.has(unique.bytes.toString('latin1')); count++) unique = name.withSuffix(` (${count})`);
      taken.add(unique.bytes.toString('latin1'));
      entries.push([unique, importer.copy(value)]);
    }
    ours.set(key, target.add(nameTree(entries)));
    isChanged = true;
  }
  if (!isChanged) return;
  target.catalog.set('Names', ours);
  target.touchCatalog();
}
