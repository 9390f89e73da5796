import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, PdfString, Ref, Stream, deepCopy, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { TextCopier } from './text-copier';
import { Destinations } from '../pages/destinations';
import type { Page } from '../pages/page-tree';

/** Copies objects of one document into another, each of them once. */
export class Importer {
  readonly #copies = new Map<number, Ref | null>();
  readonly #destinations: Destinations;
  readonly #pending: [num: number, copy: Ref][] = [];
  readonly #texts: TextCopier;

  constructor(
    readonly source: PdfFile,
    readonly target: PdfFile,
    /** Added to the copied structure keys, which tie content to the document's structure, so that none occurs twice. */
    readonly structureShift: number,
    /** The source's pages, for what leads to one by its number. */
    pages: readonly Page[] = [],
  ) {
    this.#destinations = new Destinations(source, pages);
    this.#texts = new TextCopier((num) => this.#reference(num));
  }

  /** Sets what replaces references to an object; must be called before anything with such a reference is copied. */
  assign(source: Ref, copy: Ref | null): void {
    this.#copies.set(source.num, copy);
  }

  /** A copy of the value, with everything that it refers to. */
  copy(value: PdfValue): PdfValue {
    const copied = this.#adopt(deepCopy(value));
    for (let next = this.#pending.pop(); next; next = this.#pending.pop()) {
      const [num, copy] = next;
      const written = this.#texts.copy(this.source.source(num));
      if (written) this.target.setWritten(copy, written);
      else this.target.replace(copy, this.#adopt(this.source.read(num) ?? null));
    }
    return copied;
  }

  /** Replaces the references in a value by those of the target. Changes the value itself, so nobody else may use it. */
  #adopt(value: PdfValue): PdfValue {
    if (value instanceof Ref) return this.#reference(value.num);
    if (Array.isArray(value)) {
      for (let index = 0; index < value.length; index++) value[index] = this.#adopt(value[index] ?? null);
    } else if (value instanceof Stream) this.#adopt(value.dict);
    else if (value instanceof Dict) {
      value.forEach((item, key) => {
        const adopted = this.#entry(value, key, item);
        if (adopted !== item) value.set(key, adopted);
      });
    }
    return value;
  }

  #entry(dict: Dict, key: string, value: PdfValue): PdfValue {
    // A named destination is replaced by its page, since the name may mean another place in the joined document.
    const isDestination = key === 'Dest' || (key === 'D' && isName(dict.get('S'), 'GoTo'));
    if (isDestination) {
      const place = this.#destinations.explicit(value);
      if (place) return this.#adopt(deepCopy(place));
      if (value instanceof Name || value instanceof PdfString) return null;
    }
    const isStructureKey = key === 'StructParent' || key === 'StructParents';
    if (isStructureKey && typeof value === 'number') return value + this.structureShift;
    return this.#adopt(value);
  }

  #reference(num: number): Ref | null {
    const known = this.#copies.get(num);
    if (known !== undefined) return known;
    if (!this.source.has(num)) return null;
    const copy = this.target.reserve();
    this.#copies.set(num, copy);
    this.#pending.push([num, copy]);
    return copy;
  }
}
