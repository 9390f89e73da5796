/*
 * Takes a multipart request apart: files go to disk as they arrive, while fields stay in memory,
 * both noted in one list in the order of their arrival. Only when the form has ended and the files
 * are written do broken limits become refusals, and then the names and order of the parts are
 * checked. Nothing here deletes a file, so after a refusal the caller still has the folder to
 * clear.
 */
import { createWriteStream } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { basename, join } from 'node:path';
import type { Readable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { Busboy } from '@fastify/busboy';
import { invalidRequest, refusal } from './errors';
import { saysFull } from './full-disk';

const MIB = 1024 * 1024;
export const MAX_FILES = 25;
export const MAX_FILE_BYTES = 100 * MIB;
/**
 * Checked only after the files are written, whereas the parser applies the two limits above as it
 * reads.
 */
export const MAX_COMBINED_BYTES = 500 * MIB;

export interface UploadedFile {
  /** Where it lies now. */
  path: string;
  /** What it was called at the sender's. */
  name: string;
  size: number;
}

export interface OutputFile {
  path: string;
  name: string;
}

export interface Upload {
  method: string;
  params: unknown;
  /** True when the files came as `files[0]`, `files[1]` … and not as the one `file`. */
  several: boolean;
  files: UploadedFile[];
}

/**
 * Holds either a value or a file, as fields and files come through different events.
 */
interface Part {
  key: string;
  value?: string;
  file?: UploadedFile;
}

/** Streams the files of a multipart request into `folder`, and reads the fields before them. */
export async function receiveUpload(request: IncomingMessage, folder: string): Promise<Upload> {
  const parts: Part[] = [];
  // Broken limits are only noted while the form is read, and refused after it has ended; size
  // holds the name of the first file that was too large.
  const beyond: { count?: true; size?: string } = {};
  const files: { stream: Readable; written: Promise<void> }[] = [];
  try {
    const form = new Busboy({
      headers: { 'content-type': request.headers['content-type'] ?? '' },
      limits: { files: MAX_FILES, fileSize: MAX_FILE_BYTES, fieldSize: MIB },
    });
    form.on('field', (key, value) => parts.push({ key, value }));
    form.on('filesLimit', () => (beyond.count = true));
    form.on('file', (key, stream, name) => {
      // The sender's name stays out of the path, so equal names don't collide. After “method” and
      // “params”, the first file becomes “input-2”.
      const file = { path: join(folder, `input-${parts.length}`), name: basename(name || 'document'), size: 0 };
      parts.push({ key, file });
      stream.on('data', (chunk: Buffer) => (file.size += chunk.length));
      stream.on('limit', () => (beyond.size ??= file.name));
      // A full disk ends the whole upload.
      const written = pipeline(stream, createWriteStream(file.path)).catch((error: unknown) => {
        // Destroying the form makes the wait for it below fail. The promise itself is caught here,
        // so waiting for it can't throw.
        form.destroy(error instanceof Error ? error : undefined);
      });
      files.push({ stream, written });
    });
    // No pipeline here: it would close the connection on a broken form, and with it the way for the answer.
    request.once('error', (error) => form.destroy(error));
    await finished(request.pipe(form));
  } catch (error) {
    // When the form breaks, a file may be left half received; destroying its stream lets its
    // pipeline settle, for which the finally block waits.
    for (const { stream } of files) stream.destroy();
    if (saysFull(error)) throw error;
    throw invalidRequest(`The request is no complete multipart form: ${String(error)}`);
  } finally {
    // No file is still being written when the caller gets its answer, be it a result or an error.
    await Promise.all(files.map(({ written }) => written));
  }

  if (beyond.count) {
    throw refusal(400, 'TooManyFilesError', 'Too Many Files', `Too many files: the limit is ${MAX_FILES}.`);
  }
  if (beyond.size !== undefined) {
    const detail = `“${beyond.size}” is larger than ${MAX_FILE_BYTES / MIB} MB.`;
    throw refusal(413, 'FileTooLarge', 'File too large', detail);
  }
  return readParts(parts);
}

function readParts(parts: Part[]): Upload {
  const [method, ...rest] = parts;
  if (method?.key !== 'method' || !method.value) throw invalidRequest('The first part has to be “method”.');

  let params: unknown = {};
  if (rest[0]?.key === 'params') {
    try {
      // Taking the part out leaves only files in the rest. An empty value fails to parse and is
      // refused too; without the part, the params stay an empty object.
      params = JSON.parse(rest.shift()?.value ?? '') as unknown;
    } catch {
      throw invalidRequest('The part “params” is no valid JSON.');
    }
  }

  // The first key decides for all: unless it is “file”, the keys have to run “files[0]”,
  // “files[1]” without a gap, so “files[2]” in second place is refused.
  const several = rest[0]?.key !== 'file';
  const files = rest.map(({ key, file }, index) => {
    const expected = several ? `files[${index}]` : 'file';
    if (!file || key !== expected)
      throw invalidRequest(`The part “${key}” stands where the file “${expected}” belongs.`);
    return file;
  });
  if (files.length === 0) throw invalidRequest('The request holds no file.');
  if (!several && files.length > 1) throw invalidRequest('Only one part may be called “file”.');

  const size = files.reduce((sum, file) => sum + file.size, 0);
  if (size > MAX_COMBINED_BYTES) {
    const detail = `The files are larger than ${MAX_COMBINED_BYTES / MIB} MB together.`;
    throw refusal(413, 'CombinedFileSizeTooLarge', 'Combined File Size Too Large', detail);
  }
  return { method: method.value, params, several, files };
}
