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

export interface Answer extends Pick<Dispatcher.ResponseData, 'statusCode' | 'headers'> {
  readonly body: Readable;
}

/** The body of an answer without its compression, which some servers apply although the request doesn't allow it. */
export function unpacked({ statusCode, headers, body }: Answer): Readable {
  const isEmpty = statusCode === 204 || statusCode === 304 || headers['content-length'] === '0';
  const encodings = isEmpty ? [] : String(headers['content-encoding'] ?? '').split(',');
  // The last encoding in the header was applied last. Unknown names, such as "utf-8", mean no compression.
  const unpackers = encodings.flatMap((name) => UNPACKERS.get(name.trim().toLowerCase())?.() ?? []).reverse();
  // The last stream gets every error and passes it to its reader. Unhandled here, an early one would end the process.
  const ignore = (): void => undefined;
  return unpackers.reduce<Readable>((packed, unpacker) => pipeline(packed, unpacker.on('error', ignore), ignore), body);
}
