/*
 * Splits a document by pages. The constructor indexes the whole source once: which pages list each
 * annotation, where destinations lead, and the trees of bookmarks, form fields and structure. Each
 * call of `keep` then picks the branches that go with the kept pages, opens a new file over the
 * source with a test for what to leave out, and writes adjusted copies of pages, destinations,
 * outline, form and structure into it. The set `left` ties these steps together: it starts with
 * the kept pages, fields and structure elements and grows with the annotations found on the copied
 * pages.
 */
import { PdfFile } from '../objects/pdf-file';
import { Dict, Ref, isName } from '../objects/types';
import type { PdfString, PdfValue } from '../objects/types';
import { isAnnotation } from './annotations';
import { Destinations } from './destinations';
import { readFields, writeForm } from './form';
import { nameTree, readNameTree } from './name-tree';
import type { TreeEntry } from './name-tree';
import { readOutline, writeOutline } from './outline';
import { writePages } from './page-tree';
import type { Page } from './page-tree';
import { pushTo } from './paged-tree';
import type { Branches, PagedTree } from './paged-tree';
import { Structure } from './structure';
import { SharedResources, UsedResources } from './used-resources';

/** Knows which parts of a document belong to which pages. Read once, even if the document is split into many parts. */
export class Belongings {
  readonly #pages: ReadonlySet<number>;
  /** The pages of each annotation, which may be on several. */
  readonly #listings = new Map<number, number[]>();
  readonly #destinations: Destinations;
  readonly #outline: PagedTree;
  readonly #fields: PagedTree;
  readonly #structure: Structure;
  readonly #resources: SharedResources;
  /** Named destinations by their page, in the current and the older form; those without a page under undefined. */
  readonly #places = new Map<number | undefined, TreeEntry<PdfString>[]>();
  readonly #oldPlaces = new Map<number | undefined, [string, PdfValue][]>();

  constructor(
    private readonly file: PdfFile,
    /** All pages in the file. */
    pages: readonly Page[],
  ) {
    // Pages are identified by object number throughout, not by their position, which differs
    // between the source and a part.
    this.#pages = new Set(pages.map(({ ref }) => ref.num));
    for (const { ref, dict } of pages) {
      for (const each of file.array(dict.get('Annots')) ?? []) {
        // Only annotations with an object number are indexed; one written directly into the list
        // has no number to look up.
        if (each instanceof Ref) pushTo(this.#listings, each.num, ref.num);
      }
    }
    this.#destinations = new Destinations(file, pages);
    this.#outline = readOutline(file, this.#destinations, this.#pages);
    // Calls back into `#listings` for the pages of a field, so the loop above must have filled it
    // by now.
    this.#fields = readFields(file, this.#pages, (annotation) => this.#listings.get(annotation) ?? []);
    this.#structure = new Structure(file, pages);
    this.#resources = new SharedResources(file, pages);
    for (const entry of readNameTree(file, file.dict(file.catalog.get('Names'))?.get('Dests'))) {
      // Filed under the page it leads to, so that `keep` can collect the destinations of its pages
      // without resolving them again.
      pushTo(this.#places, this.#pageOf(this.#destinations.explicit(entry[1])), this.#withPage(entry));
    }
    for (const entry of file.dict(file.catalog.get('Dests')) ?? []) {
      pushTo(this.#oldPlaces, this.#pageOf(this.#destinations.explicit(entry[1])), this.#withPage(entry));
    }
  }

  /**
   * The document with only these pages, in this order. Everything that belongs only to other pages is left out, even if
   * something refers to it, since their text must not stay in the file.
   */
  keep(kept: readonly Page[]): PdfFile {
    const { file } = this;
    const pages = new Set(kept.map(({ ref }) => ref.num));
    const fields = this.#fields.keptWith(pages);
    const elements = this.#structure.tree.keptWith(pages);
    const left = new Set([...pages, ...numbersOf(fields), ...numbersOf(elements)]);
    // The test is true for numbers that belong to pages but aren't in `left`. It looks at `left`
    // whenever it is asked, so annotations added further down count as kept.
    const part = new PdfFile(file, (num) => !left.has(num) && this.#isOnPages(num));
    // A copy, because the source's catalog must stay as it is for the next call.
    const catalog = new Dict(file.catalog);
    part.trailer.set('Root', part.add(catalog));

    const resources = new UsedResources(this.#resources, part);
    const copies = kept.map((page) => {
      const dict = new Dict(page.dict);
      const annotations = file.array(dict.get('Annots')) ?? [];
      // A link to a page that isn't kept disappears. An annotation that names its page by number
      // is rewritten: in place if it is written directly into the list, otherwise as a replacement
      // under its old number, so that references to it still hold.
      const alive = annotations.flatMap((each): PdfValue[] => {
        if (this.#isDeadLink(each, pages)) return [];
        const moved = this.#destinations.withPage(file.dict(each) ?? new Dict());
        if (!(each instanceof Ref)) return [moved ?? each];
        left.add(each.num);
        if (moved) part.replace(each, moved);
        return [each];
      });
      // Also notices a dropped entry at the end: if b goes from [a, b], `alive` is [a] and b is
      // compared with undefined. If only the content behind a reference was replaced, the list
      // stays as it is.
      if (annotations.some((each, index) => each !== alive[index])) dict.set('Annots', alive);
      const used = resources.of(page);
      if (used) dict.set('Resources', used);
      return { ...page, dict };
    });
    writePages(part, copies);
    this.#writePlaces(catalog, pages, part);

    const outline = this.#outline.keptWith(pages);
    const replace = (key: string, branches: Branches, write: () => Ref): void => {
      // With no branches left the key must go, since the copied catalog still refers to the
      // source's full tree.
      if (branches.size > 0) catalog.set(key, write());
      else catalog.delete(key);
    };
    replace('Outlines', outline, () => writeOutline(file, this.#destinations, outline, part));
    replace('AcroForm', fields, () => writeForm(file, fields, part, resources));
    replace('StructTreeRoot', elements, () => this.#structure.write(elements, pages, part));
    return part;
  }

  #isOnPages(num: number): boolean {
    if (this.#pages.has(num) || this.#fields.node(num) || this.#structure.tree.node(num)) return true;
    // Being listed isn't enough: a font wrongly listed as an annotation must not count as
    // belonging to a page, or a part that needs it would lose it.
    return this.#listings.has(num) && isAnnotation(this.file.dict(new Ref(num, 0)));
  }

  #isDeadLink(value: PdfValue, pages: ReadonlySet<number>): boolean {
    const annotation = this.file.dict(value);
    if (!annotation || !isName(annotation.get('Subtype'), 'Link')) return false;
    const page = this.#pageOf(this.#destinations.of(annotation));
    // A link without a page in this document, such as one to a web address, isn't dead and stays.
    return page !== undefined && !pages.has(page);
  }

  #withPage<Name>(entry: readonly [Name, PdfValue]): [Name, PdfValue] {
    const [name, place] = entry;
    // A page number counts from the start of the source, so [4, Fit] would show another page in a
    // part that lacks page 0. It becomes a reference to the page; other destinations pass
    // unchanged.
    return [name, this.#destinations.isNumbered(place) ? (this.#destinations.explicit(place) ?? null) : place];
  }

  /** The page of this document that a destination leads to. */
  #pageOf(destination: PdfValue[] | undefined): number | undefined {
    const page = destination?.[0];
    return page instanceof Ref && this.#pages.has(page.num) ? page.num : undefined;
  }

  #writePlaces(catalog: Dict, pages: ReadonlySet<number>, part: PdfFile): void {
    const { file } = this;
    // Destinations without a page in this document come under undefined and go into each part.
    const keys = [undefined, ...pages];
    const names = new Dict(file.dict(catalog.get('Names')));
    if (names.has('Dests')) {
      // The entries are gathered page by page, so they are out of order until `nameTree` sorts
      // them.
      names.set('Dests', part.add(nameTree(keys.flatMap((page) => this.#places.get(page) ?? []))));
      catalog.set('Names', names);
    }
    if (catalog.has('Dests')) catalog.set('Dests', new Dict(keys.flatMap((page) => this.#oldPlaces.get(page) ?? [])));
    // Either an action or a place, as a link has them.
    const opening = file.get(catalog.get('OpenAction'));
    const key = opening instanceof Dict ? 'A' : 'Dest';
    // Wrapped as if it were a link, so that the lookups for annotations work on it too.
    const link = new Dict([[key, opening]]);
    const first = this.#pageOf(this.#destinations.of(link));
    const moved = this.#destinations.withPage(link)?.get(key);
    // An opening action that leads to no page of this document has no `first` and stays.
    if (first !== undefined && !pages.has(first)) catalog.delete('OpenAction');
    else if (moved) catalog.set('OpenAction', moved);
  }
}

const numbersOf = (branches: Branches): number[] =>
  [...branches.values()].flatMap((nodes) => nodes.map(({ ref }) => ref.num));
