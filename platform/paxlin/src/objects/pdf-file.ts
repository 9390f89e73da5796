import { readCrossReference, streamStart } from './cross-reference';
import type { CrossReference, Entry } from './cross-reference';
import { decodeStream, inflateSoundPart } from './filters';
import { readContainer } from './object-stream';
import type { Container } from './object-stream';
import { Keyword, Parser } from './parser';
import { repairStream } from './repair-stream';
import { Dict, PasswordError, PdfError, PdfString, Ref, Stream, deepCopy, storedBytes } from './types';
import type { PdfValue } from './types';
import { Security } from '../encryption/security';

/** An object as it stands in the file, ready to be copied. */
export interface Source {
  readonly bytes: Buffer;
  readonly start: number;
  readonly end: number;
  /** The numbers of all objects that the value refers to, where they are known already. */
  readonly refs?: readonly number[];
}

/** More references in a row, or nodes above each other, only lead in a circle. */
const MAX_HOPS = 20;
const MAX_LEVELS = 50;
/** Streams of objects may unpack to this much together; more was made to exhaust memory. */
const MAX_UNPACKED_BYTES = 512 * 1024 * 1024;
/** Each takes a while, and a hostile file may hold any number of damaged streams. */
const MAX_RESCUES = 20;

/** The objects of one PDF: read on demand, changed in memory, written by `writePdf`. */
export class PdfFile {
  readonly trailer: Dict;
  /** Whether the file keeps small objects in object streams, which its copy then does too. */
  readonly isPacked: boolean;
  /** The protection that the file was opened through. */
  readonly security: Security | undefined;
  readonly #entries: Map<number, Entry>;
  readonly #loaded = new Map<number, PdfValue>();
  readonly #changed = new Set<number>();
  readonly #removed = new Set<number>();
  /** Objects taken over from other documents, as written text. */
  readonly #written = new Map<number, Source>();
  readonly #containers = new Map<number, Container>();
  readonly #loading = new Set<number>();
  /** Where plain objects begin, in order: none reaches into the next one. */
  readonly #starts: Float64Array;
  #unpackedBytes = 0;
  /** Object streams of which only the front could be unpacked. */
  readonly #rescued = new Set<number>();
  #nextNumber: number;

  constructor(
    readonly bytes: Buffer,
    password = '',
    reference: CrossReference = readCrossReference(bytes),
    /** Nothing of a damaged file is copied as it stands. */
    private readonly isRepaired = false,
  ) {
    this.trailer = reference.trailer;
    this.#entries = reference.entries;
    let last = 0;
    let count = 0;
    const starts = new Float64Array(this.#entries.size);
    this.#entries.forEach((entry, num) => {
      if (num > last) last = num;
      if (entry.container === 0) starts[count++] = entry.offset;
    });
    this.isPacked = count < this.#entries.size;
    this.#nextNumber = last + 1;
    this.#starts = starts.subarray(0, count).sort();
    this.security = this.#unlock(password);
  }

  get catalog(): Dict {
    const catalog = this.get(this.trailer.get('Root'));
    if (!(catalog instanceof Dict)) throw new PdfError('The file is damaged or no PDF');
    return catalog;
  }

  /** Declares a change of the catalogue. */
  touchCatalog(): void {
    const root = this.trailer.get('Root');
    if (root instanceof Ref) this.touch(root);
    else this.trailer.set('Root', this.add(this.catalog));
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

  /** Writes into a dictionary what it leaves to the nodes above it. */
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
    const value = this.#read(num);
    if (value !== undefined) this.#loaded.set(num, value);
    return value ?? null;
  }

  /** The object's value for a caller who is going to change it without changing this file. */
  ownCopy(num: number): PdfValue {
    const known = this.#loaded.get(num);
    return known === undefined ? (this.#read(num) ?? null) : deepCopy(known);
  }

  has(num: number): boolean {
    return !this.#removed.has(num) && (this.#loaded.has(num) || this.#entries.has(num) || this.#written.has(num));
  }

  /** Declares that the value loaded under this reference has been, or is about to be, changed. */
  touch(ref: Ref): void {
    this.object(ref.num);
    this.#changed.add(ref.num);
  }

  /** An object's number, for which the value follows. */
  reserve(): Ref {
    return new Ref(this.#nextNumber++, 0);
  }

  /** Gives an object its value as written text, which is only read when somebody asks for it. */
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

  /** From here on, references to the object read and are written as null. */
  remove(ref: Ref): void {
    this.#removed.add(ref.num);
    this.#loaded.delete(ref.num);
    this.#changed.delete(ref.num);
  }

  /** Adds what an object stream holds, unless the file has a later version of it. */
  addPacked(container: number): void {
    const place = this.#entries.get(container)?.offset ?? 0;
    for (const num of this.#container(container)?.places.keys() ?? []) {
      const known = this.#entries.get(num);
      const since =
        known && known.container > 0 ? (this.#entries.get(known.container)?.offset ?? 0) : (known?.offset ?? -1);
      if (since < place) this.#entries.set(num, { offset: 0, gen: 0, container });
      if (num >= this.#nextNumber) this.#nextNumber = num + 1;
    }
  }

  isUnchanged(num: number): boolean {
    return !this.#changed.has(num);
  }

  /** The object streams of which everything is still in use, with what they hold. */
  currentContainers(inUse: ReadonlySet<number>): Map<number, readonly number[]> {
    const current = new Map<number, readonly number[]>();
    // An old version may stay beside the new one, except where something had to vanish from the file.
    const keepsOldVersions = this.#removed.size === 0;
    for (const [container, { numbers }] of this.#containers) {
      const isCurrent = numbers.every(
        (num) =>
          inUse.has(num) &&
          this.#entries.get(num)?.container === container &&
          (keepsOldVersions || this.isUnchanged(num)),
      );
      if (isCurrent && !this.isRepaired && !this.#rescued.has(container)) current.set(container, numbers);
    }
    return current;
  }

  get numbers(): number[] {
    return [...this.#entries.keys()];
  }

  /** The object's own bytes when they can be copied as they stand. */
  source(num: number): Source | undefined {
    if (this.#changed.has(num)) return undefined;
    const written = this.#written.get(num);
    if (written) return written;
    const entry = this.#entries.get(num);
    if (!entry) return undefined;
    if (entry.container > 0) return this.#container(entry.container)?.places.get(num);
    // Strings of a protected file only make sense together with its key.
    return this.security || this.isRepaired
      ? undefined
      : { bytes: this.bytes, start: entry.offset, end: this.#limit(entry.offset) };
  }

  /** The written value of an object, with whatever follows it. */
  writtenValue(num: number): Source | undefined {
    const source = this.source(num);
    if (!source || this.isBare(num)) return source;
    return { ...source, start: source.bytes.indexOf('obj', source.start, 'latin1') + 3 };
  }

  generation(num: number): number {
    return this.#entries.get(num)?.gen ?? 0;
  }

  /** Whether the object's source is its value alone, without `12 0 obj` in front. */
  isBare(num: number): boolean {
    return this.#written.has(num) || (this.#entries.get(num)?.container ?? 0) > 0;
  }

  decode(stream: Stream): Buffer | undefined {
    return decodeStream(stream.dict, stream.data.read(), (value) => this.get(value));
  }

  #unlock(password: string): Security | undefined {
    const encryption = this.#wholeEncryption();
    if (!(encryption instanceof Dict)) return undefined;
    const id = this.get(this.array(this.trailer.get('ID'))?.[0]);
    const security = Security.open(encryption, id instanceof PdfString ? id.bytes : Buffer.alloc(0), password);
    if (!security) {
      throw new PasswordError(
        password === '' ? 'Password required but not provided' : 'The document does not open with this password',
      );
    }
    // What was read on the way here was read without the key.
    this.#loaded.clear();
    return security;
  }

  /** The key's description with everything that it refers to in place of the references. */
  #wholeEncryption(): PdfValue {
    let budget = 1000;
    const whole = (value: PdfValue | undefined): PdfValue => {
      if (budget-- < 0) throw new PdfError('The PDF is protected in a way that is not supported');
      const found = this.get(value);
      if (Array.isArray(found)) return found.map(whole);
      if (!(found instanceof Dict)) return found;
      return new Dict([...found].map(([key, item]) => [key, whole(item)]));
    };
    return whole(this.trailer.get('Encrypt'));
  }

  #read(num: number): PdfValue | undefined {
    const written = this.#written.get(num);
    if (written && !this.#removed.has(num)) return new Parser(written.bytes, written.start, written.end).value();
    const entry = this.#entries.get(num);
    // A stream whose length is stated by an object inside itself would never end.
    if (!entry || this.#removed.has(num) || this.#loading.has(num)) return undefined;
    this.#loading.add(num);
    try {
      return entry.container > 0 ? this.#packedObject(num, entry) : this.#plainObject(num, entry);
    } finally {
      this.#loading.delete(num);
    }
  }

  #packedObject(num: number, entry: Entry): PdfValue {
    const place = this.#container(entry.container)?.places.get(num);
    return place ? new Parser(place.bytes, place.start, place.end).value() : null;
  }

  #plainObject(num: number, entry: Entry): PdfValue {
    const { security } = this;
    const parser = new Parser(
      this.bytes,
      entry.offset,
      this.#limit(entry.offset),
      security && ((text) => security.decryptString(text, num, entry.gen)),
    );
    // Its number, its generation, and the word `obj`.
    for (let head = 0; head < 3; head++) parser.next();
    const value = parser.value();
    if (!(value instanceof Dict)) return value;
    parser.skipWhite();
    const after = parser.position;
    const word = parser.next();
    if (!(word instanceof Keyword) || !word.text.startsWith('stream')) return value;
    const { start, end } = this.streamExtent(after + 6, value, parser.end);
    const found = this.bytes.subarray(start, end);
    // Encrypted data cannot be told from damaged data.
    const data = storedBytes(this.isRepaired && !security ? repairStream(found, value) : found);
    return new Stream(value, security ? security.decryptStream(data, value, num, entry.gen) : data);
  }

  /** Where a stream's data lies, which its dictionary may state wrongly. */
  streamExtent(
    afterKeyword: number,
    dict: Dict,
    limit: number,
  ): { start: number; end: number; lengthIsRight: boolean } {
    const start = streamStart(this.bytes, afterKeyword);
    const length = this.number(dict.get('Length'));
    if (length !== undefined && length >= 0 && endsHere(this.bytes, start + length)) {
      return { start, end: start + length, lengthIsRight: true };
    }
    const rest = this.bytes.subarray(start, limit);
    let size = rest.indexOf('endstream', 0, 'latin1');
    if (size < 0) size = rest.lastIndexOf('endobj', undefined, 'latin1');
    if (size < 0) size = rest.length;
    // Encrypted blocks may end in a byte that looks like a line end; what follows the last of them is dropped anyway.
    if (!this.security?.usesBlocks) {
      if (rest[size - 1] === 10) size--;
      if (rest[size - 1] === 13) size--;
    }
    return { start, end: start + size, lengthIsRight: false };
  }

  #limit(offset: number): number {
    let low = 0;
    let high = this.#starts.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.#starts[middle] ?? 0) <= offset) low = middle + 1;
      else high = middle;
    }
    return this.#starts[low] ?? this.bytes.length;
  }

  #container(num: number): Container | undefined {
    const known = this.#containers.get(num);
    if (known) return known;
    const stream = this.#entries.get(num)?.container === 0 ? this.object(num) : null;
    if (!(stream instanceof Stream)) return undefined;
    const data = this.decode(stream) ?? this.#rescue(num, stream);
    const count = this.number(stream.dict.get('N'));
    const first = this.number(stream.dict.get('First'));
    if (!data || count === undefined || first === undefined) return undefined;
    this.#unpackedBytes += data.length;
    if (this.#unpackedBytes > MAX_UNPACKED_BYTES) throw new PdfError('The PDF holds more packed data than can be read');
    const container = readContainer(data, count, first);
    this.#containers.set(num, container);
    return container;
  }

  /** One damaged byte must not take all the objects with it. */
  #rescue(num: number, stream: Stream): Buffer | undefined {
    if (this.#rescued.size >= MAX_RESCUES) return undefined;
    this.#rescued.add(num);
    return inflateSoundPart(stream.data.read());
  }
}

function endsHere(bytes: Buffer, position: number): boolean {
  let at = position;
  while (bytes[at] === 10 || bytes[at] === 13 || bytes[at] === 32) at++;
  return bytes.toString('latin1', at, at + 9) === 'endstream';
}
