import { decodeStream } from './filters';
import { MAX_HOPS } from './stored-objects';
import type { ObjectSource } from './stored-objects';
import { Parser } from './parser';
import { DamagedError, Dict, PdfString, Ref, Stream, deepCopy } from './types';
import type { PdfValue, Source } from './types';

/** The greatest depth of parents; more mean that they contain each other in a circle. */
const MAX_LEVELS = 50;

/** A changeable document: objects are read from `below` on demand, changed in memory and written by `writePdf`. */
export class PdfFile implements ObjectSource {
  readonly trailer: Dict;
  readonly #loaded = new Map<number, PdfValue>();
  readonly #changed = new Set<number>();
  readonly #removed = new Set<number>();
  /** Objects copied from other documents, still as text. */
  readonly #written = new Map<number, Source>();
  #addedNumbers = 0;

  constructor(
    /** The original objects, which are never changed. */
    private readonly below: ObjectSource,
    /** Says which objects this document leaves out; references to them read as null and are written as null. */
    private readonly isLeftOut?: (num: number) => boolean,
  ) {
    this.trailer = new Dict(below.trailer);
    for (const key of ['Root', 'Info']) {
      const value = this.trailer.get(key);
      // Some programs write them into the trailer itself, where hardly any reader looks for them.
      if (value instanceof Dict) this.trailer.set(key, this.add(value));
    }
  }

  get security(): ObjectSource['security'] {
    return this.below.security;
  }

  get version(): string {
    return this.below.version;
  }

  get isPacked(): boolean {
    return this.below.isPacked;
  }

  get allowance(): ObjectSource['allowance'] {
    return this.below.allowance;
  }

  get isWhole(): boolean {
    return this.below.isWhole && !this.isLeftOut && this.#removed.size === 0;
  }

  get nextNumber(): number {
    return this.below.nextNumber + this.#addedNumbers;
  }

  get catalog(): Dict {
    const catalog = this.get(this.trailer.get('Root'));
    if (!(catalog instanceof Dict)) throw new DamagedError();
    return catalog;
  }

  /** Must be called when the catalogue was changed, so that the change is written. */
  touchCatalog(): void {
    const root = this.trailer.get('Root');
    if (root instanceof Ref) this.touch(root);
  }

  /** The value itself, or the object it refers to; null when there is none. */
  get(value: PdfValue | undefined): PdfValue {
    let current = value;
    for (let hops = 0; current instanceof Ref; hops++) {
      if (hops > MAX_HOPS) return null;
      current = this.object(current.num);
    }
    return current ?? null;
  }

  dict(value: PdfValue | undefined): Dict | undefined {
    const found = this.get(value);
    if (found instanceof Stream) return found.dict;
    return found instanceof Dict ? found : undefined;
  }

  array(value: PdfValue | undefined): PdfValue[] | undefined {
    const found = this.get(value);
    return Array.isArray(found) ? found : undefined;
  }

  number(value: PdfValue | undefined): number | undefined {
    const found = this.get(value);
    return typeof found === 'number' ? found : undefined;
  }

  text(value: PdfValue | undefined): string | undefined {
    const found = this.get(value);
    return found instanceof PdfString ? found.text : undefined;
  }

  /** Adds the entries that a dictionary inherits from its parents. */
  inheritFromParents(dict: Dict, keys: readonly string[]): void {
    let above = this.dict(dict.get('Parent'));
    for (let level = 0; above && level < MAX_LEVELS; level++) {
      for (const key of keys) {
        const value = above.get(key);
        if (value !== undefined && !dict.has(key)) dict.set(key, value);
      }
      above = this.dict(above.get('Parent'));
    }
  }

  object(num: number): PdfValue {
    const known = this.#loaded.get(num);
    if (known !== undefined) return known;
    const value = this.#readNew(num);
    if (value !== undefined) this.#loaded.set(num, value);
    return value ?? null;
  }

  read(num: number): PdfValue | undefined {
    const known = this.#loaded.get(num);
    return known === undefined ? this.#readNew(num) : deepCopy(known);
  }

  has(num: number): boolean {
    if (this.#removed.has(num)) return false;
    return this.#loaded.has(num) || this.#written.has(num) || this.#hasBelow(num);
  }

  /** Must be called when an object's value is changed, so that the change is written. */
  touch(ref: Ref): void {
    this.object(ref.num);
    this.#changed.add(ref.num);
  }

  /** Reserves a number for an object whose value is set later. */
  reserve(): Ref {
    const ref = new Ref(this.nextNumber, 0);
    this.#addedNumbers++;
    return ref;
  }

  /** Sets an object's value as text, which is parsed only when needed. */
  setWritten(ref: Ref, value: Source): void {
    this.#written.set(ref.num, value);
  }

  replace(ref: Ref, value: PdfValue): void {
    this.#loaded.set(ref.num, value);
    this.#changed.add(ref.num);
    this.#removed.delete(ref.num);
  }

  add(value: PdfValue): Ref {
    const ref = this.reserve();
    this.replace(ref, value);
    return ref;
  }

  /** Removes an object; references to it then read as null and are written as null. */
  remove(ref: Ref): void {
    this.#removed.add(ref.num);
    this.#loaded.delete(ref.num);
    this.#changed.delete(ref.num);
  }

  source(num: number): Source | undefined {
    if (this.#changed.has(num) || this.#removed.has(num)) return undefined;
    return this.#written.get(num) ?? (this.#hasBelow(num) ? this.below.source(num) : undefined);
  }

  generation(num: number): number {
    return this.below.generation(num);
  }

  containerOf(num: number): number {
    return this.#changed.has(num) || this.#written.has(num) ? 0 : this.below.containerOf(num);
  }

  packedIn(container: number): readonly number[] | undefined {
    return this.below.packedIn(container);
  }

  decode(stream: Stream): Buffer | undefined {
    return decodeStream(stream.dict, stream.data.read(), (value) => this.get(value), this.allowance);
  }

  #hasBelow(num: number): boolean {
    return this.below.has(num) && this.isLeftOut?.(num) !== true;
  }

  #readNew(num: number): PdfValue | undefined {
    if (this.#removed.has(num)) return undefined;
    const written = this.#written.get(num);
    if (written) return new Parser(written.bytes, written.start, written.end).value();
    return this.#hasBelow(num) ? this.below.read(num) : undefined;
  }
}
