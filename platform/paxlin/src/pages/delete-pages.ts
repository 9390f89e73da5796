/*
 * Removes pages from an open document in place. It first works out which annotations disappear
 * with them, then prunes links, bookmarks, named destinations, structure and form fields, and
 * deletes the annotation and page objects last. The earlier steps still have to read those
 * objects, so the order matters.
 */
import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, Ref } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { annotationsOf } from './annotations';
import { Destinations, leadsTo } from './destinations';
import { pruneForm } from './form';
import { nameTree, readNameTree } from './name-tree';
import { pruneOutline } from './outline';
import type { Page } from './page-tree';
import { pruneStructure } from './structure';

/** Takes everything out of the document that belongs to the removed pages only: their text must not stay in the file. */
export function forgetPages(file: PdfFile, removed: readonly Page[], kept: readonly Page[]): void {
  // An annotation listed by both a removed and a kept page must survive, so the kept ones are
  // collected first.
  const keptAnnotations = new Set(kept.flatMap((page) => annotationsOf(file, page).map(({ num }) => num)));
  const gone = removed.flatMap((page) => annotationsOf(file, page)).filter(({ num }) => !keptAnnotations.has(num));
  const pages = new Set(removed.map(({ ref }) => ref.num));
  const destinations = new Destinations(file);

  // Destinations are only known while the pages still are; so all that leads to them goes first.
  for (const page of kept) pruneLinks(file, page, destinations, pages);
  pruneOutline(file, destinations, pages);
  pruneNames(file, destinations, pages);
  pruneStructure(file, removed, gone);

  const goneNumbers = new Set(gone.map(({ num }) => num));
  pruneForm(file, (widget) => {
    // Being listed on a kept page wins over `P`, which may name a removed page.
    if (widget instanceof Ref && keptAnnotations.has(widget.num)) return false;
    const page = file.dict(widget)?.get('P');
    // `P` also catches widgets that their page doesn't list, and those without an object number.
    return (widget instanceof Ref && goneNumbers.has(widget.num)) || (page instanceof Ref && pages.has(page.num));
  });
  // Only now, because the test above reads `P` from the widgets themselves.
  for (const ref of gone) file.remove(ref);
  for (const { ref } of removed) file.remove(ref);
}

function pruneLinks(file: PdfFile, page: Page, destinations: Destinations, pages: ReadonlySet<number>): void {
  const all = file.array(page.dict.get('Annots'));
  const alive = all?.filter((each) => {
    const annotation = file.dict(each);
    const isDead = annotation?.get('Subtype') === Name.of('Link') && leadsTo(destinations.of(annotation), pages);
    return !isDead;
  });
  // A page without annotations, or one that loses none, isn't marked as changed.
  if (!alive || alive.length === all?.length) return;
  page.dict.set('Annots', alive);
  file.touch(page.ref);
}

function pruneNames(file: PdfFile, destinations: Destinations, pages: ReadonlySet<number>): void {
  const { catalog } = file;
  const isAlive = (value: PdfValue): boolean => !leadsTo(destinations.explicit(value), pages);
  const names = file.dict(catalog.get('Names'));
  if (names?.has('Dests')) {
    const entries = readNameTree(file, names.get('Dests'));
    const alive = entries.filter(([, value]) => isAlive(value));
    // The tree is rebuilt as a single node, and only if an entry was dropped; otherwise the stored
    // tree stays.
    if (alive.length < entries.length) catalog.set('Names', new Dict(names).set('Dests', file.add(nameTree(alive))));
  }
  const old = file.dict(catalog.get('Dests'));
  if (old) catalog.set('Dests', new Dict([...old].filter(([, value]) => isAlive(value))));
  const opening = file.get(catalog.get('OpenAction'));
  // An action holds its destination in `D`; anything else is the destination itself.
  const target = opening instanceof Dict ? destinations.explicit(opening.get('D')) : destinations.explicit(opening);
  if (leadsTo(target, pages)) catalog.delete('OpenAction');
  file.touchCatalog();
}
