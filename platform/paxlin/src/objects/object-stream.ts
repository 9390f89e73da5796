import { deflated } from './filters';
import { Parser } from './parser';
import { Name, DamagedError, Stream, dictOf } from './types';
import type { Source } from './types';

/** The most objects in one stream; usual streams contain some hundred. */
const MAX_PACKED_OBJECTS = 1_000_000;

/** What an unpacked object stream holds. */
export interface Container {
  /** The objects' numbers, in the order of the stream. */
  readonly numbers: readonly number[];
  readonly places: ReadonlyMap<number, Source>;
}

/** Finds the objects in a stream's unpacked data, which begins with their numbers and places. */
export function readContainer(data: Buffer, count: number, first: number): Container {
  if (count > MAX_PACKED_OBJECTS) throw new DamagedError('The PDF holds more packed data than can be read');
  const head = new Parser(data, 0, Math.min(first, data.length));
  const starts: { num: number; start: number }[] = [];
  while (starts.length < count) {
    const num = head.next();
    const offset = head.next();
    if (!Number.isInteger(num) || !Number.isInteger(offset)) break;
    starts.push({ num: Number(num), start: first + Number(offset) });
  }
  const places = new Map<number, Source>();
  const ordered = [...starts].sort((a, b) => a.start - b.start);
  let end = data.length;
  for (let index = ordered.length - 1; index >= 0; index--) {
    const { num = 0, start = 0 } = ordered[index] ?? {};
    if (start < data.length) places.set(num, { bytes: data, start, end });
    end = start;
  }
  return { numbers: starts.map(({ num }) => num), places };
}

/** Makes an object stream; each body is an object's text or its position in other data. */
export function packObjects(numbers: number[], bodies: (Source | string)[]): Stream {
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
  return new Stream(dict, deflated(data));
}
