import { pipeline } from 'node:stream';
import type { Readable, Transform } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';
import type { Dispatcher } from 'undici';

const UNPACKERS: ReadonlyMap<string, () => Transform> = new Map([
  ['gzip', createGunzip],
  ['x-gzip', createGunzip],
  ['deflate', createInflate],
  ['br', createBrotliDecompress],
]);

/** The body of an answer as it was before it was packed for the way: some servers do that unasked. */
export function unpacked({ statusCode, headers, body }: Dispatcher.ResponseData): Readable {
  const isEmpty = statusCode === 204 || statusCode === 304 || headers['content-length'] === '0';
  const encodings = isEmpty ? [] : String(headers['content-encoding'] ?? '').split(',');
  // The last one was applied last. Some name what is no packing at all, such as "utf-8".
  const unpackers = encodings.flatMap((name) => UNPACKERS.get(name.trim().toLowerCase())?.() ?? []).reverse();
  // Whoever reads the last stream learns of a failure in any of them, even when it came before the reading began.
  const ignore = (): void => undefined;
  return unpackers.reduce<Readable>((packed, unpacker) => pipeline(packed, unpacker.on('error', ignore), ignore), body);
}
