import { scanValue, streamKeywordAfter } from '../objects/scan';
import type { Ref, Source } from '../objects/types';

const DIRECT_DESTINATION = /^\s*\[\s*\d+\s+\d+\s+R/;
const ARENA_BYTES = 256 * 1024;
/** Entries whose values must be changed when they are copied to another document. */
const ENTRIES_WITH_MEANING = ['/D', '/Dest', '/StructParent', '/StructParents'].map((name) => Buffer.from(name));
const MEANINGFUL_LENGTHS = ENTRIES_WITH_MEANING.map((name) => name.length);

/** Copies written objects with new numbers in their references; most objects of a document need no more than that. */
export class TextCopier {
  #arena: Buffer = Buffer.allocUnsafe(ARENA_BYTES);
  #used = 0;
  #bytes: Buffer = this.#arena;
  /** How many such entries the current object has. */
  #meanings = 0;
  #replacements: { start: number; end: number; text: string }[] = [];
  #refs: number[] = [];

  constructor(private readonly toTarget: (num: number) => Ref | null) {}

  /** Undefined when the object can't be copied as text. */
  copy(source: Source | undefined): Source | undefined {
    if (!source) return undefined;
    const { bytes, start } = source;
    this.#bytes = bytes;
    this.#meanings = 0;
    this.#replacements = [];
    this.#refs = [];
    const end = scanValue(bytes, start, source.end, this);
    if (this.#meanings > 0 || streamKeywordAfter(bytes, end, source.end) !== undefined) return undefined;
    // New object numbers may be a few digits longer.
    this.#reserve(end - start + this.#replacements.length * 12);
    const first = this.#used;
    let copied = start;
    for (const replacement of this.#replacements) {
      this.#used += bytes.copy(this.#arena, this.#used, copied, replacement.start);
      this.#used += this.#arena.write(replacement.text, this.#used, 'latin1');
      copied = replacement.end;
    }
    this.#used += bytes.copy(this.#arena, this.#used, copied, end);
    return { bytes: this.#arena, start: first, end: this.#used, refs: this.#refs };
  }

  ref(num: number, start: number, end: number): void {
    const ref = this.toTarget(num);
    if (ref) this.#refs.push(ref.num);
    this.#replacements.push({ start, end, text: ref ? `${ref.num} ${ref.gen} R` : 'null' });
  }

  name(start: number, end: number): void {
    const length = end - start;
    // The length alone excludes nearly all names.
    if (!MEANINGFUL_LENGTHS.includes(length)) return;
    const isMeant = ENTRIES_WITH_MEANING.some((name) => name.compare(this.#bytes, start, end) === 0);
    // A destination that refers to its page directly only needs the page's new number.
    if (isMeant && !DIRECT_DESTINATION.test(this.#bytes.toString('latin1', end, end + 40))) this.#meanings++;
  }

  #reserve(size: number): void {
    if (this.#used + size <= this.#arena.length) return;
    this.#arena = Buffer.allocUnsafe(Math.max(ARENA_BYTES, size));
    this.#used = 0;
  }
}
