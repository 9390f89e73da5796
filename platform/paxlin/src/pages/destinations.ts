import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, PdfString, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { readNameTree } from './name-tree';

/** Finds where links, bookmarks and actions of one document lead. */
export class Destinations {
  #named: Map<string, PdfValue> | undefined;

  constructor(private readonly file: PdfFile) {}

  /** A destination as a list of the page and how to show it; undefined when a name leads nowhere. */
  explicit(destination: PdfValue | undefined): PdfValue[] | undefined {
    let value = this.file.get(destination);
    if (value instanceof PdfString) value = this.file.get(this.#names.get(value.bytes.toString('latin1')));
    else if (value instanceof Name) value = this.file.get(this.#names.get(value.text));
    if (value instanceof Dict) value = this.file.get(value.get('D'));
    return Array.isArray(value) ? value : undefined;
  }

  /** Where an annotation or bookmark leads inside this document. */
  of(dict: Dict): PdfValue[] | undefined {
    const direct = dict.get('Dest');
    if (direct !== undefined) return this.explicit(direct);
    const action = this.file.dict(dict.get('A'));
    return action && isName(action.get('S'), 'GoTo') ? this.explicit(action.get('D')) : undefined;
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
