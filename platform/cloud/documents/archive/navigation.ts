/*
 * Takes bookmarks, named places and links out of a document before its conversion, and copies
 * bookmarks, places and view settings from a source document into another one. `removeExtras`
 * changes the document it gets, so the copier's source has to be one that still holds these
 * entries. Links aren't among what `copyNavigation` copies.
 */
import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { dictIn, names, namesIn } from './copier';
import type { Copier } from './copier';

const name = (text: string): PDFName => PDFName.of(text);
const BOOKMARK = names('Title', 'Count', 'C', 'F', 'Dest');
/** How the document opens, and what it calls its pages. */
const VIEW = names('PageMode', 'PageLayout', 'PageLabels', 'Lang', 'ViewerPreferences');
const OPENING = name('OpenAction');

/** Takes out what the conversion would lose in part or spoil; it comes back from the original document. */
export function removeExtras(document: PDFDocument): void {
  const { catalog, context } = document;
  for (const key of names('Outlines', 'Dests', 'Names', 'AF')) catalog.delete(key);
  for (const { node } of document.getPages()) {
    // A page without `Annots` stays untouched; one that has nothing but links ends up with an
    // empty list.
    const others = node
      .Annots()
      ?.asArray()
      .filter((entry) => !isLink(context.lookup(entry)));
    if (others) node.set(name('Annots'), context.obj(others));
    // `FS` names the file that an attachment carries: the annotation stays, its file goes.
    for (const entry of others ?? []) {
      const annotation = context.lookup(entry);
      if (annotation instanceof PDFDict) annotation.delete(name('FS'));
    }
  }
}

const isLink = (annotation: PDFObject | undefined): boolean =>
  annotation instanceof PDFDict && annotation.get(name('Subtype')) === name('Link');

/** Gives the document the bookmarks and named places of its source. */
export function copyNavigation(copier: Copier): void {
  const { document, source } = copier;
  const { context, catalog } = document;
  // Shared by all levels, so a bookmark that leads back to an earlier one ends the walk instead of
  // repeating it forever.
  const seen = new Set<PDFDict>();
  const copyBookmarks = (parent: PDFDict, result: PDFDict, ref: PDFRef): void => {
    let last: { item: PDFDict; ref: PDFRef } | undefined;
    let count = 0;
    for (let item = dictIn(parent, 'First'); item && !seen.has(item); item = dictIn(item, 'Next')) {
      seen.add(item);
      // The reference is needed before the children are copied, because they name it as their
      // `Parent` and the neighbours name it in `Prev` and `Next`.
      const next = { item: copier.withAction(item, BOOKMARK), ref: context.nextRef() };
      context.assign(next.ref, next.item);
      next.item.set(name('Parent'), ref);
      if (last) {
        next.item.set(name('Prev'), last.ref);
        last.item.set(name('Next'), next.ref);
      } else result.set(name('First'), next.ref);
      result.set(name('Last'), next.ref);
      last = next;
      count += 1;
      copyBookmarks(item, next.item, next.ref);
    }
    // Some programs leave it out; below a bookmark, a number less than 0 keeps the others folded.
    if (count > 0 && !result.has(name('Count'))) {
      // Three direct children give -3 below a bookmark, which has a `Title`, and 3 at the top,
      // where the list has none.
      result.set(name('Count'), context.obj(result.has(name('Title')) ? -count : count));
    }
  };
  const outlines = dictIn(source.catalog, 'Outlines');
  if (outlines?.has(name('First'))) {
    const result = copier.copyOf(outlines, names('Type', 'Count'));
    const ref = context.register(result);
    copyBookmarks(outlines, result, ref);
    catalog.set(name('Outlines'), ref);
  }

  // PDF knows two homes for named places, a plain dictionary in the catalog and a tree under
  // `Names`; a link may rely on either, so both are copied.
  const places = dictIn(source.catalog, 'Dests');
  if (places) catalog.set(name('Dests'), context.register(copier.copy(places)));
  copier.addNames(
    'Dests',
    namesIn(source, 'Dests').map(({ key, value }) => [copier.copy(key), copier.copy(value)]),
  );
  // A key that the source lacks keeps the value that the document already has.
  for (const key of VIEW) {
    const value = source.catalog.get(key);
    if (value) catalog.set(key, copier.copy(value));
  }
  // `lookup` follows a reference, so a place stored as an object of its own is recognised as an
  // array too.
  const opening = source.catalog.lookup(OPENING);
  // A place, or what leads there.
  const shown =
    opening instanceof PDFArray ? copier.copy(opening) : copier.copyAction(dictIn(source.catalog, 'OpenAction'));
  if (shown) catalog.set(OPENING, shown);
}
