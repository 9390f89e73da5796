import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { Readable } from 'node:stream';
import type { FormDataEntry } from '@orvend/bridge-contract';
import { RequestError } from '../error-message';
import { unreadable } from '../file-failures';
import type { PathGuard } from '../path-guard';

const MIB = 1024 * 1024;
/** The cloud's limit for one file; the page shows the same. */
export const MAX_UPLOAD_BYTES = 100 * MIB;

export interface MultipartBody {
  contentType: string;
  length: number;
  stream: Readable;
}

interface Part {
  head: Buffer;
  size: number;
  content: () => AsyncIterable<Uint8Array> | Iterable<Uint8Array>;
}

/**
 * The body of a form. Files are read while they are sent, so that a large file takes no more memory than a small one.
 * Fails before anything is sent when a file is too large, unreadable or not allowed by `paths`.
 */
export async function multipartBody(
  entries: readonly FormDataEntry[],
  paths: Pick<PathGuard, 'allows'>,
): Promise<MultipartBody> {
  const boundary = `orvend-${randomUUID()}`;
  const parts: Part[] = [];
  for (const entry of entries) parts.push(await readPart(entry, boundary, paths));
  const end = Buffer.from(`--${boundary}--\r\n`);
  return {
    contentType: `multipart/form-data; boundary=${boundary}`,
    length: parts.reduce((sum, { head, size }) => sum + head.length + size + LINE_END.length, end.length),
    stream: Readable.from(chunksOf(parts, end), { objectMode: false }),
  };
}

const LINE_END = Buffer.from('\r\n');

async function* chunksOf(parts: Part[], end: Buffer): AsyncGenerator<Uint8Array> {
  for (const { head, content } of parts) {
    yield head;
    yield* content();
    yield LINE_END;
  }
  yield end;
}

async function readPart(entry: FormDataEntry, boundary: string, paths: Pick<PathGuard, 'allows'>): Promise<Part> {
  const { key, value, isFile, fileBytes, filePath, contentType } = entry;
  const head = (fileName?: string): Buffer => {
    const file = fileName === undefined ? '' : `; filename="${escapeName(fileName)}"`;
    const type = fileName === undefined ? '' : `Content-Type: ${contentType ?? 'application/octet-stream'}\r\n`;
    return Buffer.from(
      `--${boundary}\r\nContent-Disposition: form-data; name="${escapeName(key)}"${file}\r\n${type}\r\n`,
    );
  };

  if (isFile && fileBytes) return { head: head(value), ...heldContent(Buffer.from(fileBytes)) };
  if (isFile && filePath !== undefined) {
    if (!(await paths.allows(filePath))) throw new RequestError('unreadable', 'File path not allowed');
    const size = await uploadSize(filePath);
    return { head: head(basename(filePath)), size, content: () => contentOf(filePath, size) };
  }
  return { head: head(), ...heldContent(Buffer.from(value)) };
}

/** Exactly as many bytes as were announced, although the file may change while it is sent. */
async function* contentOf(path: string, size: number): AsyncGenerator<Uint8Array> {
  if (size === 0) return;
  let left = size;
  try {
    for await (const chunk of createReadStream(path, { end: size - 1 }) as AsyncIterable<Buffer>) {
      left -= chunk.length;
      yield chunk;
    }
  } catch (error) {
    throw unreadable(error);
  }
  if (left > 0) throw new RequestError('EBUSY', 'The file became shorter while it was sent');
}

const heldContent = (bytes: Buffer): Omit<Part, 'head'> => ({ size: bytes.length, content: () => [bytes] });

/** Escapes names as browsers do. */
const escapeName = (name: string): string =>
  name.replaceAll('\r', '%0D').replaceAll('\n', '%0A').replaceAll('"', '%22');

/** Opening the file shows at once whether it can be read. */
async function readableSize(path: string): Promise<number> {
  const file = await open(path);
  const { size } = await file.stat().finally(() => file.close());
  return size;
}

async function uploadSize(path: string): Promise<number> {
  const size = await readableSize(path).catch((error: unknown) => {
    throw unreadable(error);
  });
  if (size <= MAX_UPLOAD_BYTES) return size;
  const megabytes = Math.ceil(size / MIB);
  const limit = MAX_UPLOAD_BYTES / MIB;
  throw new Error(`“${basename(path)}” is ${megabytes} MB — too large to upload (the limit is ${limit} MB).`);
}
