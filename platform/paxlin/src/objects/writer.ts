/*
 * Turns the objects of a `PdfFile` into the bytes of a new PDF. The reachable objects are gathered
 * first; object streams that can stay as they are go out whole, then the other objects follow one
 * by one or packed into new streams, and the cross-reference data comes last. Each step appends to
 * a shared `Output`, whose length gives the offset of the next object, and notes that offset in a
 * shared map of places. The order matters, since the table can list only places that are known by
 * then.
 */
import { randomBytes } from 'node:crypto';
import type { Security } from '../encryption/security';
import { packObjects } from './object-stream';
import type { PdfFile } from './pdf-file';
import { reachableObjects } from './reachable';
import type { Item } from './reachable';
import { serialize } from './serialize';
import type { SerializeOptions } from './serialize';
import { table, tableStream } from './table-writer';
import type { Places } from './table-writer';
import { Dict, PdfError, PdfString, Ref, Stream } from './types';
import type { StreamData } from './types';

const OBJECTS_PER_STREAM = 200;

/** Writes everything that can be reached from the catalogue, and nothing else. */
export function writePdf(file: PdfFile, security?: Security): Buffer {
  return new Writer(file, security).write();
}

class Writer {
  readonly #output: Output;
  readonly #places: Places = new Map();
  /** Whether to use object streams; a protected document always does, since each stream is encrypted as a whole. */
  readonly #isPacked: boolean;
  #nextNumber = 1;
  readonly #isAlive = (ref: Ref): boolean => this.file.has(ref.num);

  constructor(
    private readonly file: PdfFile,
    private readonly security: Security | undefined,
  ) {
    this.#isPacked = security !== undefined || file.isPacked;
    this.#output = new Output(`%PDF-${version(file, this.#isPacked, security !== undefined)}\n%\xe2\xe3\xcf\xd3\n`);
  }

  write(): Buffer {
    const items = reachableObjects(this.file);
    const kept = this.#isPacked ? this.#currentContainers(items) : new Map<number, number[]>();
    // New numbers start above all that are taken: with 12 as the last item and 15 as the highest
    // kept stream, the next is 16. The last item counts as the highest, so the items must come in
    // ascending order.
    this.#nextNumber = 1 + Math.max(items.at(-1)?.num ?? 0, ...kept.keys());
    for (const [container, numbers] of kept) this.#keepContainer(container, numbers);
    const packed: Item[] = [];
    for (const item of items) {
      // Objects whose current value lies in a kept stream have their place already; one that was
      // changed since has none and is written anew.
      if (this.#places.has(item.num)) continue;
      // The format allows neither streams nor objects with a generation other than 0 inside an
      // object stream.
      if (this.#isPacked && item.gen === 0 && !item.isStream) packed.push(item);
      else this.#writeObject(item);
    }
    for (let start = 0; start < packed.length; start += OBJECTS_PER_STREAM) {
      this.#writeContainer(packed.slice(start, start + OBJECTS_PER_STREAM));
    }
    this.#writeEnd();
    return this.#output.finish();
  }

  #writeObject({ num, gen, copy }: Item): void {
    // Copied text would keep its strings unencrypted, so in a protected document the value is
    // serialized instead.
    if (copy && !this.security) {
      this.#place(num, gen);
      this.#output.add(copy.bytes.subarray(copy.start, copy.end));
      this.#output.add('\nendobj\n');
      return;
    }
    const value = this.file.object(num);
    if (value instanceof Stream) {
      this.#writeStream(num, gen, value);
      return;
    }
    this.#place(num, gen);
    this.#output.add(serialize(value, this.#options(num, gen)));
    this.#output.add('\nendobj\n');
  }

  #writeStream(num: number, gen: number, { dict, data }: Stream): void {
    // Comes before the dictionary is written, since encryption may change the length stated there.
    // `Length` is set on a copy, which leaves the file's own dictionary as it was.
    const stored = this.security ? this.security.encryptStream(data, dict, num, gen) : data;
    this.#place(num, gen);
    this.#output.add(`${serialize(new Dict(dict).set('Length', stored.length), this.#options(num, gen))}\nstream\n`);
    this.#output.add(stored);
    this.#output.add('\nendstream\nendobj\n');
  }

  /** The object streams that need no new packing, since everything in them is still in use. */
  #currentContainers(items: readonly Item[]): Map<number, readonly number[]> {
    const { file } = this;
    const inUse = new Set(items.map(({ num }) => num));
    const current = new Map<number, readonly number[]>();
    for (const container of new Set(items.map(({ num }) => file.containerOf(num)))) {
      const numbers = container > 0 ? file.packedIn(container) : undefined;
      // A copied stream may contain an old version of an object, unless something was removed from the document.
      const isCurrent = numbers?.every(
        (num) => inUse.has(num) && (file.isWhole || file.containerOf(num) === container),
      );
      // If a stream holds 3, 4 and 5 but 4 is no longer reachable, it isn't kept, and 3 and 5 are
      // packed anew.
      if (numbers && isCurrent) current.set(container, numbers);
    }
    return current;
  }

  #keepContainer(container: number, numbers: readonly number[]): void {
    const stream = this.file.object(container);
    if (!(stream instanceof Stream)) return;
    numbers.forEach((num, index) => {
      // The index also counts objects that were replaced since, because they still take up a
      // position in the stream. They get no place here, so `write` adds their new value
      // separately.
      if (this.file.containerOf(num) === container) this.#places.set(num, { offset: index, gen: 0, container });
    });
    const dict = new Dict(stream.dict);
    // This entry refers to another object stream, which may not be part of the result.
    dict.delete('Extends');
    this.#writeStream(container, 0, new Stream(dict, stream.data));
  }

  #writeContainer(items: readonly Item[]): void {
    const container = this.#nextNumber++;
    // The index is the object's position in the new stream, so the numbers and bodies below must
    // keep this same order.
    items.forEach(({ num }, index) => this.#places.set(num, { offset: index, gen: 0, container }));
    // The strings aren't encrypted one by one, since the whole stream is.
    const bodies = items.map(({ num, copy }) => copy ?? serialize(this.file.object(num), { isAlive: this.#isAlive }));
    this.#writeStream(
      container,
      0,
      packObjects(
        items.map(({ num }) => num),
        bodies,
      ),
    );
  }

  #writeEnd(): void {
    const { file, security } = this;
    const output = this.#output;
    const trailer = new Dict();
    // Other entries of the old trailer, such as the position of an earlier table, describe the old
    // file and would be wrong here.
    for (const key of ['Root', 'Info']) {
      const value = file.trailer.get(key);
      if (value instanceof Ref && file.has(value.num)) trailer.set(key, value);
    }
    const id = file.get(file.array(file.trailer.get('ID'))?.[0]);
    const ownId = new PdfString(randomBytes(16));
    // The first identifier stays the same from one version to the next, the second is new each
    // time. With protection, the first comes from `security`, since the key can depend on it; a
    // file without any gets the new one twice.
    trailer.set('ID', [security ? new PdfString(security.id) : id instanceof PdfString ? id : ownId, ownId]);
    if (security) {
      const num = this.#nextNumber++;
      this.#place(num, 0);
      // No options are passed, so these strings stay unencrypted: a reader needs them to work out
      // the key.
      output.add(`${serialize(security.dict)}\nendobj\n`);
      trailer.set('Encrypt', new Ref(num, 0));
    }
    const start = output.length;
    if (this.#isPacked) {
      const num = this.#nextNumber++;
      // The table lists itself too, so its place must be set before `tableStream` runs. It doesn't
      // go through `#writeStream`, because a cross-reference stream is never encrypted.
      this.#place(num, 0);
      const stream = tableStream(this.#places, trailer.set('Size', this.#nextNumber));
      output.add(`${serialize(stream)}\nstream\n`);
      output.add(stream.data);
      output.add('\nendstream\nendobj\n');
    } else output.add(`${table(this.#places)}trailer\n${serialize(trailer.set('Size', this.#nextNumber))}\n`);
    output.add(`startxref\n${start}\n%%EOF\n`);
  }

  #place(num: number, gen: number): void {
    // The offset must be taken before the object's first line is added, and the caller must add
    // the content right afterwards.
    this.#places.set(num, { offset: this.#output.length, gen, container: 0 });
    this.#output.add(`${num} ${gen} obj\n`);
  }

  #options(num: number, gen: number): SerializeOptions {
    const { security } = this;
    return {
      isAlive: this.#isAlive,
      ...(security && { encryptString: (bytes: Buffer) => security.encryptString(bytes, num, gen) }),
    };
  }
}

function version(file: PdfFile, isPacked: boolean, isEncrypted: boolean): string {
  const least = isEncrypted ? '1.7' : isPacked ? '1.5' : '1.0';
  // Compared as text, which is right while both parts have one digit: "1.4" with object streams
  // becomes "1.5", but "2.0" stays.
  return file.version > least ? file.version : least;
}

/** Collects all parts first, so that the whole file needs only one buffer. */
class Output {
  length = 0;
  readonly #parts: (string | Buffer | StreamData)[] = [];

  constructor(head: string) {
    this.add(head);
  }

  add(part: string | Buffer | StreamData): void {
    this.#parts.push(part);
    this.length += part.length;
  }

  finish(): Buffer {
    if (this.length > 0x7fff_ffff) throw new PdfError('The result is too large');
    // This memory isn't cleared, so the parts must fill it completely: the length that a
    // `StreamData` states has to match what it delivers.
    const bytes = Buffer.allocUnsafeSlow(this.length);
    let at = 0;
    for (const part of this.#parts) {
      if (typeof part === 'string') bytes.write(part, at, 'latin1');
      else if (!('read' in part)) part.copy(bytes, at);
      else if (part.copyTo) part.copyTo(bytes, at);
      else part.read().copy(bytes, at);
      at += part.length;
    }
    return bytes;
  }
}
