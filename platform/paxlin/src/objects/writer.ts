import { randomBytes } from 'node:crypto';
import { deflateSync } from 'node:zlib';
import type { Security } from '../encryption/security';
import type { PdfFile, Source } from './pdf-file';
import { reachableObjects } from './reachable';
import type { Item } from './reachable';
import { serialize } from './serialize';
import type { SerializeOptions } from './serialize';
import { table, tableStream } from './table-writer';
import type { Places } from './table-writer';
import { Dict, Name, PdfError, PdfString, Ref, Stream, dictOf, storedBytes } from './types';
import type { StreamData } from './types';

const OBJECTS_PER_STREAM = 200;
/** Level 6 takes twice the time for a file that is 2 % smaller. */
const DEFLATE_LEVEL = 4;

/** Writes everything that can be reached from the catalogue, and nothing else. */
export function writePdf(file: PdfFile, security?: Security): Buffer {
  return new Writer(file, security).write();
}

class Writer {
  readonly #output: Output;
  readonly #places: Places = new Map();
  /** Inside object streams nothing needs encryption of its own. */
  readonly #isPacked: boolean;
  #nextNumber = 1;

  constructor(
    private readonly file: PdfFile,
    private readonly security: Security | undefined,
  ) {
    this.#isPacked = security !== undefined || file.isPacked;
    this.#output = new Output(`%PDF-${version(file, this.#isPacked, security !== undefined)}\n%\xe2\xe3\xcf\xd3\n`);
  }

  write(): Buffer {
    const items = reachableObjects(this.file);
    const kept = this.#isPacked
      ? this.file.currentContainers(new Set(items.map(({ num }) => num)))
      : new Map<number, number[]>();
    this.#nextNumber = 1 + Math.max(items.at(-1)?.num ?? 0, ...kept.keys());
    for (const [container, numbers] of kept) this.#keepContainer(container, numbers);
    const packed: Item[] = [];
    for (const item of items) {
      if (this.#places.has(item.num)) continue;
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
    const value = copy && !this.security ? undefined : this.file.object(num);
    if (value instanceof Stream) {
      this.#writeStream(num, gen, value);
      return;
    }
    this.#place(num, gen);
    if (copy && !this.security) this.#output.add(copy.bytes.subarray(copy.start, copy.end));
    else this.#output.add(serialize(value ?? null, this.#options(num, gen)));
    this.#output.add('\nendobj\n');
  }

  #writeStream(num: number, gen: number, { dict, data }: Stream): void {
    const stored = this.security ? this.security.stream(data, dict, num, gen) : data;
    this.#place(num, gen);
    this.#output.add(`${serialize(new Dict(dict).set('Length', stored.length), this.#options(num, gen))}\nstream\n`);
    this.#output.add(stored);
    this.#output.add('\nendstream\nendobj\n');
  }

  /** An object stream of which nothing has gone needs no new packing. */
  #keepContainer(container: number, numbers: readonly number[]): void {
    const stream = this.file.object(container);
    if (!(stream instanceof Stream)) return;
    numbers.forEach((num, index) => {
      if (this.file.isUnchanged(num)) this.#places.set(num, { offset: index, gen: 0, container });
    });
    const dict = new Dict(stream.dict);
    dict.delete('Extends');
    this.#writeStream(container, 0, new Stream(dict, stream.data));
  }

  #writeContainer(items: readonly Item[]): void {
    const container = this.#nextNumber++;
    items.forEach(({ num }, index) => this.#places.set(num, { offset: index, gen: 0, container }));
    // What lies inside is encrypted as a whole.
    const options = { renumber: (ref: Ref) => this.#alive(ref) };
    const bodies = items.map(({ num, copy }) => copy ?? serialize(this.file.object(num), options));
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
    for (const key of ['Root', 'Info']) {
      const value = file.trailer.get(key);
      if (value instanceof Ref && file.has(value.num)) trailer.set(key, value);
    }
    const id = file.get(file.array(file.trailer.get('ID'))?.[0]);
    const ownId = new PdfString(randomBytes(16));
    trailer.set('ID', [security ? new PdfString(security.id) : id instanceof PdfString ? id : ownId, ownId]);
    if (security) {
      const num = this.#nextNumber++;
      this.#place(num, 0);
      output.add(`${serialize(security.dict)}\nendobj\n`);
      trailer.set('Encrypt', new Ref(num, 0));
    }
    const start = output.length;
    if (this.#isPacked) {
      const num = this.#nextNumber++;
      this.#place(num, 0);
      const stream = tableStream(this.#places, trailer.set('Size', this.#nextNumber));
      output.add(`${serialize(stream)}\nstream\n`);
      output.add(stream.data);
      output.add('\nendstream\nendobj\n');
    } else output.add(`${table(this.#places)}trailer\n${serialize(trailer.set('Size', this.#nextNumber))}\n`);
    output.add(`startxref\n${start}\n%%EOF\n`);
  }

  #place(num: number, gen: number): void {
    this.#places.set(num, { offset: this.#output.length, gen, container: 0 });
    this.#output.add(`${num} ${gen} obj\n`);
  }

  #alive(ref: Ref): Ref | undefined {
    return this.file.has(ref.num) ? ref : undefined;
  }

  #options(num: number, gen: number): SerializeOptions {
    const { security } = this;
    return {
      renumber: (ref) => this.#alive(ref),
      ...(security && { encryptString: (bytes: Buffer) => security.string(bytes, num, gen) }),
    };
  }
}

function packObjects(numbers: number[], bodies: (Source | string)[]): Stream {
  let offset = 0;
  const index: string[] = [];
  bodies.forEach((body, i) => {
    index.push(`${numbers[i] ?? 0} ${offset}`);
    offset += (typeof body === 'string' ? body.length : body.end - body.start) + 1;
  });
  const head = `${index.join(' ')}\n`;
  const data = Buffer.allocUnsafe(head.length + offset);
  let at = data.write(head, 'latin1');
  for (const body of bodies) {
    at += typeof body === 'string' ? data.write(body, at, 'latin1') : body.bytes.copy(data, at, body.start, body.end);
    data[at++] = 10;
  }
  const dict = dictOf({
    Type: Name.of('ObjStm'),
    N: numbers.length,
    First: head.length,
    Filter: Name.of('FlateDecode'),
  });
  return new Stream(dict, storedBytes(deflateSync(data, { level: DEFLATE_LEVEL })));
}

function version(file: PdfFile, isPacked: boolean, isEncrypted: boolean): string {
  const own = /%PDF-(\d\.\d)/.exec(file.bytes.toString('latin1', 0, 1024))?.[1] ?? '1.4';
  const least = isEncrypted ? '1.7' : isPacked ? '1.5' : '1.0';
  return own > least ? own : least;
}

/** Collects the parts first, so that even a large file is put together in one piece of memory. */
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
