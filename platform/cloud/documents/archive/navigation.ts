import { PDFArray, PDFDict, PDFName, PDFNull, PDFNumber, PDFRef, PDFStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { entriesOf } from '../redaction/name-trees';

const name = (text: string): PDFName => PDFName.of(text);
const names = (...texts: string[]): PDFName[] => texts.map(name);

/** What an archive file may hold of a link and of a bookmark, and what both may do. */
const LINK = names('Type', 'Subtype', 'Rect', 'QuadPoints', 'Border', 'BS', 'H', 'C', 'Contents', 'Dest');
const BOOKMARK = names('Title', 'Count', 'C', 'F', 'Dest');
const ACTION = names('S', 'D', 'URI', 'IsMap', 'F', 'NewWindow', 'N');
const ACTIONS = names('GoTo', 'GoToR', 'URI');
const TURNS = names('NextPage', 'PrevPage', 'FirstPage', 'LastPage');
/** How the document opens, and what it calls its pages. */
const VIEW = names('PageMode', 'PageLayout', 'PageLabels', 'Lang');
/** Flag of an annotation that is printed, as an archive file asks of all of them. */
const PRINTED = 4;
const MAX_DEPTH = 16;

/** Takes out links and bookmarks, of which the conversion would lose many; `copyNavigation` brings them back. */
export function removeNavigation(document: PDFDocument): void {
  const { catalog, context } = document;
  for (const key of ['Outlines', 'Dests']) catalog.delete(name(key));
  dictIn(catalog, 'Names')?.delete(name('Dests'));
  for (const { node } of document.getPages()) {
    const others = node
      .Annots()
      ?.asArray()
      .filter((entry) => !isLink(context.lookup(entry)));
    if (others) node.set(name('Annots'), context.obj(others));
  }
}

const isLink = (annotation: PDFObject | undefined): annotation is PDFDict =>
  annotation instanceof PDFDict && annotation.get(name('Subtype')) === name('Link');

function dictIn(dict: PDFDict, key: string): PDFDict | undefined {
  const value = dict.lookup(name(key));
  return value instanceof PDFDict ? value : undefined;
}

/** Gives the document the links, bookmarks and named places of `source`, which has the same pages. */
export function copyNavigation(document: PDFDocument, source: PDFDocument): void {
  const { context, catalog } = document;
  const pages = new Map(source.getPages().map(({ ref }, index) => [ref, document.getPage(index).ref]));

  /** All that belongs to a value, in one piece; pages that are gone, and contents of files, are no part of it. */
  const copy = (value: PDFObject, depth = 0): PDFObject => {
    const page = value instanceof PDFRef && pages.get(value);
    if (page) return page;
    const object = source.context.lookup(value);
    if (!object || object instanceof PDFStream || depth > MAX_DEPTH) return PDFNull;
    if (object instanceof PDFArray) return context.obj(object.asArray().map((entry) => copy(entry, depth + 1)));
    if (!(object instanceof PDFDict)) return object.clone(context);
    return object.get(name('Type')) === name('Page') ? PDFNull : copyOf(object, object.keys(), depth + 1);
  };
  const copyOf = (dict: PDFDict, keys: readonly PDFName[], depth = 0): PDFDict => {
    const result = context.obj({});
    for (const key of keys) {
      const value = dict.get(key);
      if (value) result.set(key, copy(value, depth));
    }
    return result;
  };
  const withAction = (dict: PDFDict, keys: readonly PDFName[]): PDFDict => {
    const result = copyOf(dict, keys);
    const action = dictIn(dict, 'A');
    const isTurn = TURNS.includes(action?.lookup(name('N')) as PDFName);
    if (action && (isTurn || ACTIONS.includes(action.lookup(name('S')) as PDFName))) {
      result.set(name('A'), copyOf(action, ACTION));
    }
    return result;
  };

  source.getPages().forEach(({ node }, index) => {
    const links = (node.Annots()?.asArray() ?? []).map((entry) => source.context.lookup(entry)).filter(isLink);
    if (links.length === 0) return;
    const copies = links.map((link) => {
      const result = withAction(link, LINK);
      result.set(name('F'), PDFNumber.of(PRINTED));
      return context.register(result);
    });
    document.getPage(index).node.set(name('Annots'), context.obj(copies));
  });

  const seen = new Set<PDFDict>();
  const copyBookmarks = (parent: PDFDict, result: PDFDict, ref: PDFRef): void => {
    let last: { item: PDFDict; ref: PDFRef } | undefined;
    for (let item = dictIn(parent, 'First'); item && !seen.has(item); item = dictIn(item, 'Next')) {
      seen.add(item);
      const next = { item: withAction(item, BOOKMARK), ref: context.nextRef() };
      context.assign(next.ref, next.item);
      next.item.set(name('Parent'), ref);
      if (last) {
        next.item.set(name('Prev'), last.ref);
        last.item.set(name('Next'), next.ref);
      } else result.set(name('First'), next.ref);
      result.set(name('Last'), next.ref);
      last = next;
      copyBookmarks(item, next.item, next.ref);
    }
  };
  const outlines = dictIn(source.catalog, 'Outlines');
  if (outlines?.has(name('First'))) {
    const result = copyOf(outlines, names('Type', 'Count'));
    const ref = context.register(result);
    copyBookmarks(outlines, result, ref);
    catalog.set(name('Outlines'), ref);
  }

  const places = dictIn(source.catalog, 'Dests');
  if (places) catalog.set(name('Dests'), context.register(copy(places)));
  const tree = dictIn(source.catalog, 'Names')?.lookup(name('Dests'));
  if (tree instanceof PDFDict) {
    const list = entriesOf(tree).flatMap(({ key, value }) => [copy(key), copy(value)]);
    const known = dictIn(catalog, 'Names') ?? context.obj({});
    known.set(name('Dests'), context.register(context.obj({ Names: list })));
    catalog.set(name('Names'), known);
  }
  for (const key of VIEW) {
    const value = source.catalog.get(key);
    if (value) catalog.set(key, copy(value));
  }
}
