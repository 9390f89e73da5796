import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, PdfString, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { readNameTree } from './name-tree';
import type { Page } from './page-tree';

/** Finds where links, bookmarks and actions of one document lead. */
export class Destinations {
  #named: Map<string, PdfValue> | undefined;

  constructor(
    private readonly file: PdfFile,
    private readonly pages: readonly Page[],
  ) {}

  /** A destination as a list of the page, null if there is none, and how to show it; undefined for an unknown name. */
  explicit(destination: PdfValue | undefined): PdfValue[] | undefined {
    const [page, ...view] = this.#list(destination) ?? [];
    if (page === undefined) return undefined;
    return [typeof page === 'number' ? (this.pages[page]?.ref ?? null) : page, ...view];
  }

  /** Some programs name a page by its number, which is another page's as soon as pages are added or removed. */
  isNumbered(destination: PdfValue | undefined): boolean {
    return typeof this.#list(destination)?.[0] === 'number';
  }

  /** An annotation or bookmark that names its page by number, with the page itself instead; undefined for any other. */
  withPage(dict: Dict): Dict | undefined {
    const target = this.#target(dict);
    if (!this.isNumbered(target)) return undefined;
    const place = this.explicit(target) ?? null;
    if (dict.has('Dest')) return new Dict(dict).set('Dest', place);
    return new Dict(dict).set('A', new Dict(this.file.dict(dict.get('A'))).set('D', place));
  }

  /** Where an annotation or bookmark leads inside this document. */
  of(dict: Dict): PdfValue[] | undefined {
    return this.explicit(this.#target(dict));
  }

  #target(dict: Dict): PdfValue | undefined {
    const action = this.file.dict(dict.get('A'));
    return dict.get('Dest') ?? (isName(action?.get('S'), 'GoTo') ? action?.get('D') : undefined);
  }

  #list(destination: PdfValue | undefined): PdfValue[] | undefined {
    let value = this.file.get(destination);
    if (value instanceof PdfString) value = this.file.get(this.#names.get(value.bytes.toString('latin1')));
    else if (value instanceof Name) value = this.file.get(this.#names.get(value.text));
    if (value instanceof Dict) value = this.file.get(value.get('D'));
    return Array.isArray(value) ? value : undefined;
  }

  get #names(): Map<string, PdfValue> {
    if (!this.#named) {
      const { catalog } = this.file;
      this.#named = new Map(this.file.dict(catalog.get('Dests')) ?? []);
      for (const [name, value] of readNameTree(this.file, this.file.dict(catalog.get('Names'))?.get('Dests'))) {
        this.#named.set(name.bytes.toString('latin1'), value);
      }
    }
    return this.#named;
  }
}
