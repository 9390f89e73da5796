import { PDFArray, PDFDict, PDFName, PDFNull, PDFStream } from '@cantoo/pdf-lib';
import type { PDFDocument, PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { entriesOf } from '../redaction/name-trees';

const name = (text: string): PDFName => PDFName.of(text);
export const names = (...texts: string[]): PDFName[] => texts.map(name);

/** What an archive file may do when somebody follows a link or a bookmark. */
const ACTION = names('S', 'D', 'URI', 'IsMap', 'F', 'NewWindow', 'N');
const ACTIONS = names('GoTo', 'GoToR', 'URI');
const TURNS = names('NextPage', 'PrevPage', 'FirstPage', 'LastPage');
const MAX_DEPTH = 16;

/** Brings what the conversion would lose from `source` into `document`, which has the same pages. */
export class Copier {
  /** Where these objects of the source stand in the document. */
  readonly places: Map<PDFObject, PDFRef>;

  constructor(
    readonly document: PDFDocument,
    readonly source: PDFDocument,
  ) {
    this.places = new Map(source.getPages().map(({ ref }, index) => [ref, document.getPage(index).ref]));
  }

  /** All that belongs to a value, in one piece; pages that are gone, and contents of files, are no part of it. */
  copy(value: PDFObject, depth = 0): PDFObject {
    const place = this.places.get(value);
    if (place) return place;
    const { context } = this.document;
    const object = this.source.context.lookup(value);
    if (!object || object instanceof PDFStream || depth > MAX_DEPTH) return PDFNull;
    if (object instanceof PDFArray) return context.obj(object.asArray().map((entry) => this.copy(entry, depth + 1)));
    if (!(object instanceof PDFDict)) return object.clone(context);
    return object.get(name('Type')) === name('Page') ? PDFNull : this.copyOf(object, object.keys(), depth + 1);
  }

  /** These entries of a dictionary. */
  copyOf(dict: PDFDict, keys: readonly PDFName[], depth = 0): PDFDict {
    const result = this.document.context.obj({});
    for (const key of keys) {
      const value = dict.get(key);
      if (value) result.set(key, this.copy(value, depth));
    }
    return result;
  }

  /** These entries, and what happens on a click. */
  withAction(dict: PDFDict, keys: readonly PDFName[]): PDFDict {
    const result = this.copyOf(dict, keys);
    const action = this.copyAction(dictIn(dict, 'A'));
    if (action) result.set(name('A'), action);
    return result;
  }

  /** Undefined for what an archive file may not do. */
  copyAction(action: PDFDict | undefined): PDFDict | undefined {
    const isTurn = TURNS.includes(action?.lookup(name('N')) as PDFName);
    const isAllowed = isTurn || ACTIONS.includes(action?.lookup(name('S')) as PDFName);
    return action && isAllowed ? this.copyOf(action, ACTION) : undefined;
  }

  /** Files them in one of the document's trees of names, in their order. */
  addNames(tree: string, entries: readonly (readonly [key: PDFObject, value: PDFObject])[]): void {
    if (entries.length === 0) return;
    const { context, catalog } = this.document;
    const trees = dictIn(catalog, 'Names') ?? context.obj({});
    trees.set(name(tree), context.register(context.obj({ Names: entries.flat() })));
    catalog.set(name('Names'), trees);
  }
}

/** What one of the document's trees of names holds. */
export function namesIn({ catalog }: PDFDocument, tree: string): ReturnType<typeof entriesOf> {
  const trees = dictIn(catalog, 'Names');
  const root = trees && dictIn(trees, tree);
  return root ? entriesOf(root) : [];
}

export function dictIn(dict: PDFDict, key: string): PDFDict | undefined {
  const value = dict.lookup(name(key));
  return value instanceof PDFDict ? value : undefined;
}
