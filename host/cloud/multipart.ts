import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { basename } from 'node:path';
import { Readable } from 'node:stream';
import type { FormDataEntry } from '@orvend/bridge-contract';
import { RequestError } from '../tools/error-message';
import { unreadable } from '../files/file-failures';
import { holdFile } from '../files/held-files';
import type { HeldFile, Paths } from '../files/held-files';

const MIB = 1024 * 1024;
/** The cloud's limit for one file; the page shows the same. */
export const MAX_UPLOAD_BYTES = 100 * MIB;

export interface MultipartBody {
  contentType: string;
  length: number;
  stream: Readable;
  /** False as long as a part of it has surely not reached anybody. */
  isHandedOver(): boolean;
  /** Closes the files, which are held from their check to the end of the upload. */
  close(): void;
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
export async function multipartBody(entries: readonly FormDataEntry[], paths: Paths): Promise<MultipartBody> {
  const boundary = `orvend-${randomUUID()}`;
  const parts: Part[] = [];
  const files: HeldFile[] = [];
  const close = (): void => files.splice(0).forEach((file) => file.close());
  const openFile = async (path: string): Promise<HeldFile> => {
    const file = await holdUpload(paths, path);
    files.push(file);
    return file;
  };
  try {
    for (const entry of entries) parts.push(await readPart(entry, boundary, openFile));
  } catch (error) {
    close();
    throw error;
  }
  const end = Buffer.from(`--${boundary}--\r\n`);
  let isHandedOver = false;
  const chunks = async function* (): AsyncGenerator<Uint8Array> {
    yield* chunksOf(parts);
    isHandedOver = true;
    yield end;
  };
  return {
    contentType: `multipart/form-data; boundary=${boundary}`,
    length: parts.reduce((sum, { head, size }) => sum + head.length + size + LINE_END.length, end.length),
    stream: Readable.from(chunks(), { objectMode: false }),
    isHandedOver: () => isHandedOver,
    close,
  };
}

const LINE_END = Buffer.from('\r\n');

async function* chunksOf(parts: Part[]): AsyncGenerator<Uint8Array> {
  for (const { head, content } of parts) {
    yield head;
    yield* content();
    yield LINE_END;
  }
}

async function readPart(
  entry: FormDataEntry,
  boundary: string,
  openFile: (path: string) => Promise<HeldFile>,
): Promise<Part> {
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
    const file = await openFile(filePath);
    assertSendable(basename(filePath), file.size);
    return { head: head(basename(filePath)), size: file.size, content: () => contentOf(file) };
  }
  return { head: head(), ...heldContent(Buffer.from(value)) };
}

/** Fails at the end when the file has changed meanwhile: somebody may still be copying it, and a part was sent. */
async function* contentOf({ fd, size, hasChanged }: HeldFile): AsyncGenerator<Uint8Array> {
  if (size === 0) return;
  try {
    const stream = createReadStream('', { fd, start: 0, end: size - 1, autoClose: false });
    yield* stream as AsyncIterable<Buffer>;
    if (await hasChanged()) throw new RequestError('EBUSY', 'The file has changed while it was sent');
  } catch (error) {
    throw unreadable(error);
  }
}

const heldContent = (bytes: Buffer): Omit<Part, 'head'> => ({ size: bytes.length, content: () => [bytes] });

/** Escapes names as browsers do. */
const escapeName = (name: string): string =>
  name.replaceAll('\r', '%0D').replaceAll('\n', '%0A').replaceAll('"', '%22');

/** Opening the file shows at once whether it can be read. */
const holdUpload = (paths: Paths, path: string): Promise<HeldFile> =>
  holdFile(paths, path, { refusal: () => new RequestError('unreadable', 'File path not allowed') }).catch(
    (error: unknown) => {
      throw unreadable(error);
    },
  );

function assertSendable(name: string, size: number): void {
  if (size <= MAX_UPLOAD_BYTES) return;
  const megabytes = Math.ceil(size / MIB);
  const limit = MAX_UPLOAD_BYTES / MIB;
  const message = `“${name}” is ${megabytes} MB — too large to upload (the limit is ${limit} MB).`;
  throw new RequestError('file-too-large', message);
}
