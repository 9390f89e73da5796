import { readCrossReference } from './cross-reference';
import type { CrossReference, Entry } from './cross-reference';
import { Allowance, decodeStream } from './filters';
import { readContainer } from './object-stream';
import type { Container } from './object-stream';
import { Keyword, Parser } from './parser';
import { isDeflated, repairStream } from './repair-stream';
import { streamExtent } from './stream-extent';
import { DamagedError, Dict, PdfString, ProtectedError, Ref, Stream, storedBytes } from './types';
import type { PdfValue, Source } from './types';
import { Security } from '../encryption/security';

/** A document's objects, for reading and copying. A `PdfFile` adds changes to a source and can itself be one. */
export interface ObjectSource {
  readonly trailer: Dict;
  /** The protection with which the file was opened; undefined when it has none. */
  readonly security: Security | undefined;
  /** The PDF version, such as "1.7". */
  readonly version: string;
  /** Whether the file keeps small objects in object streams, which its copy then does too. */
  readonly isPacked: boolean;
  readonly allowance: Allowance;
  /** The first unused object number. */
  readonly nextNumber: number;
  /** False when objects were removed: then no old version of an object may be written either. */
  readonly isWhole: boolean;
  has(num: number): boolean;
  /** A new copy of the object's value; undefined when there is no such object. */
  read(num: number): PdfValue | undefined;
  /** The object's text; undefined when it can't be copied unchanged. */
  source(num: number): Source | undefined;
  generation(num: number): number;
  /** The object stream with the object's current value; 0 when it is in none. */
  containerOf(num: number): number;
  /** The objects in an object stream, if it can be copied as a whole. */
  packedIn(container: number): readonly number[] | undefined;
}

/** The most references in a row; more mean that they refer to each other in a circle. */
export const MAX_HOPS = 20;

/** The objects of a PDF as they are stored in its bytes. */
export class StoredObjects implements ObjectSource {
  readonly trailer: Dict;
  readonly isPacked: boolean;
  readonly isWhole = true;
  readonly security: Security | undefined;
  readonly allowance: Allowance;
  /** Objects that have lost their end or some of their data. */
  readonly incomplete = new Set<number>();
  readonly #entries: Map<number, Entry>;
  readonly #containers = new Map<number, Container>();
  readonly #loading = new Set<number>();
  /** The positions of all objects outside of object streams, sorted: each object ends before the next one. */
  readonly #starts: Float64Array;
  #lastNumber = 0;

  constructor(
    private readonly bytes: Buffer,
    password = '',
    reference: CrossReference = readCrossReference(bytes),
    /** For a repaired file, no object's text is copied unchanged. */
    private readonly isRepaired = false,
  ) {
    this.trailer = reference.trailer;
    this.allowance = new Allowance(bytes.length);
    this.#entries = reference.entries;
    let count = 0;
    const starts = new Float64Array(this.#entries.size);
    this.#entries.forEach((entry, num) => {
      if (num > this.#lastNumber) this.#lastNumber = num;
      if (entry.container === 0) starts[count++] = entry.offset;
    });
    this.isPacked = count < this.#entries.size;
    this.#starts = starts.subarray(0, count).sort();
    this.security = this.#unlock(password);
  }

  get version(): string {
    return /%PDF-(\d\.\d)/.exec(this.bytes.toString('latin1', 0, 1024))?.[1] ?? '1.4';
  }

  get nextNumber(): number {
    return this.#lastNumber + 1;
  }

  get numbers(): number[] {
    return [...this.#entries.keys()];
  }

  has(num: number): boolean {
    return this.#entries.has(num);
  }

  read(num: number): PdfValue | undefined {
    const entry = this.#entries.get(num);
    // An object that is needed to read itself, such as a stream's length inside that stream, counts as missing.
    if (!entry || this.#loading.has(num)) return undefined;
    this.#loading.add(num);
    try {
      return entry.container > 0 ? this.#packedObject(num, entry) : this.#plainObject(num, entry);
    } finally {
      this.#loading.delete(num);
    }
  }

  source(num: number): Source | undefined {
    const entry = this.#entries.get(num);
    if (!entry) return undefined;
    if (entry.container > 0) return this.#container(entry.container)?.places.get(num);
    // Encrypted strings can't be copied as text, since they are readable only with the document's key.
    if (this.security || this.isRepaired) return undefined;
    const { bytes } = this;
    return { bytes, start: bytes.indexOf('obj', entry.offset, 'latin1') + 3, end: this.#limit(entry.offset) };
  }

  generation(num: number): number {
    return this.#entries.get(num)?.gen ?? 0;
  }

  containerOf(num: number): number {
    return this.#entries.get(num)?.container ?? 0;
  }

  packedIn(container: number): readonly number[] | undefined {
    return this.isRepaired ? undefined : this.#container(container)?.numbers;
  }

  /** Adds what an object stream holds, unless the file has a later version of it. */
  addPacked(container: number): void {
    const place = this.#entries.get(container)?.offset ?? 0;
    for (const num of this.#container(container)?.numbers ?? []) {
      const known = this.#entries.get(num);
      const since =
        known && known.container > 0 ? (this.#entries.get(known.container)?.offset ?? 0) : (known?.offset ?? -1);
      if (since < place) this.#entries.set(num, { offset: 0, gen: 0, container });
      if (num > this.#lastNumber) this.#lastNumber = num;
    }
  }

  #unlock(password: string): Security | undefined {
    const encryption = this.#wholeEncryption();
    if (!(encryption instanceof Dict)) return undefined;
    const ids = this.#resolve(this.trailer.get('ID'));
    const id = this.#resolve(Array.isArray(ids) ? ids[0] : null);
    const security = Security.open(encryption, id instanceof PdfString ? id.bytes : Buffer.alloc(0), password);
    if (!security) {
      // The key depends on the document's identifier, which stands at the end of the file and may be missing.
      if (this.isRepaired && !(id instanceof PdfString)) throw new DamagedError();
      throw password === ''
        ? new ProtectedError('Password required but not provided')
        : new ProtectedError('The document does not open with this password', 'wrong-password');
    }
    // These object streams were read before the key was known.
    this.#containers.clear();
    return security;
  }

  /** The dictionary that describes the encryption, with all references replaced by their values. */
  #wholeEncryption(): PdfValue {
    let budget = 1000;
    const whole = (value: PdfValue | undefined): PdfValue => {
      if (budget-- < 0) throw new ProtectedError('The PDF is protected in a way that is not supported');
      const found = this.#resolve(value);
      if (Array.isArray(found)) return found.map(whole);
      if (!(found instanceof Dict)) return found;
      return new Dict([...found].map(([key, item]) => [key, whole(item)]));
    };
    return whole(this.trailer.get('Encrypt'));
  }

  #resolve(value: PdfValue | undefined): PdfValue {
    let current = value;
    for (let hops = 0; current instanceof Ref; hops++) {
      if (hops > MAX_HOPS) return null;
      current = this.read(current.num);
    }
    return current ?? null;
  }

  #number(value: PdfValue | undefined): number | undefined {
    const found = this.#resolve(value);
    return typeof found === 'number' ? found : undefined;
  }

  #packedObject(num: number, entry: Entry): PdfValue {
    const place = this.#container(entry.container)?.places.get(num);
    return place ? new Parser(place.bytes, place.start, place.end).value() : null;
  }

  #plainObject(num: number, entry: Entry): PdfValue {
    const { bytes, security } = this;
    const parser = new Parser(
      bytes,
      entry.offset,
      this.#limit(entry.offset),
      security && ((text) => security.decryptString(text, num, entry.gen)),
    );
    // Skips the object's number, its generation, and the word `obj`.
    for (let head = 0; head < 3; head++) parser.next();
    const value = parser.value();
    parser.skipWhite();
    const after = parser.position;
    const word = parser.next();
    const text = word instanceof Keyword ? word.text : '';
    if (parser.end === bytes.length && isCutOff(text)) this.incomplete.add(num);
    if (!(value instanceof Dict) || !text.startsWith('stream')) return value;
    // Encrypted or compressed data may end with a byte that looks like a line end, and extra bytes do no harm there.
    const keepsLineEnd = security?.usesBlocks === true || isDeflated(value);
    const length = this.#number(value.get('Length'));
    const extent = streamExtent(bytes, after + 6, length, parser.end, keepsLineEnd);
    const found = bytes.subarray(extent.start, extent.end);
    if (!extent.isComplete) this.incomplete.add(num);
    if (security) return new Stream(value, security.decryptStream(storedBytes(found), value, num, entry.gen));
    if (!this.isRepaired) return new Stream(value, storedBytes(found));
    const { data, isWhole } = repairStream(found, value, this.allowance);
    if (!isWhole) this.incomplete.add(num);
    return new Stream(value, storedBytes(data));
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
    const stream = this.containerOf(num) === 0 ? this.read(num) : null;
    if (!(stream instanceof Stream) || this.incomplete.has(num)) return undefined;
    const data = decodeStream(stream.dict, stream.data.read(), (value) => this.#resolve(value), this.allowance);
    const count = this.#number(stream.dict.get('N'));
    const first = this.#number(stream.dict.get('First'));
    if (!data || count === undefined || first === undefined) return undefined;
    const container = readContainer(data, count, first);
    this.#containers.set(num, container);
    return container;
  }
}

/** Whether the word after an object is only the beginning of an expected one, since the file ends there. */
const isCutOff = (word: string): boolean =>
  ['endobj', 'stream'].some((expected) => expected.startsWith(word) && expected !== word);
