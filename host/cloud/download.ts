import { randomUUID } from 'node:crypto';
import { mkdir, open, rm } from 'node:fs/promises';
import type { FileHandle } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { RequestError } from '../error-message';
import { unwrittenWork } from '../file-failures';
import { renameWhole } from '../safe-file-moves';
import { BEGINNING_BYTES, beginsLike } from './file-kind';

const MIB = 1024 * 1024;
/** The page shows the same limit. */
export const MAX_DOWNLOAD_BYTES = 500 * MIB;

async function openNew(path: string): Promise<FileHandle> {
  try {
    await mkdir(dirname(path), { recursive: true });
    return await open(path, 'wx');
  } catch (error) {
    throw unwrittenWork('Failed to save the download', error);
  }
}

const tooLarge = (): RequestError =>
  new RequestError('result-too-large', `Download exceeds the ${MAX_DOWNLOAD_BYTES / MIB} MB limit`);

/**
 * Writes an answer to a new file; an existing file is never touched. Answers false, and leaves no file, for an empty
 * answer and for one that isn't of the expected kind.
 */
export async function streamResponseToFile(
  body: AsyncIterable<Buffer>,
  path: string,
  signal: AbortSignal,
  kind = '',
): Promise<boolean> {
  const folder = dirname(path);
  const temporary = join(folder, `.${randomUUID()}.tmp`);
  let size = 0;
  let beginning = Buffer.alloc(0);
  const count = async function* (chunks: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    for await (const chunk of chunks) {
      size += chunk.length;
      if (size > MAX_DOWNLOAD_BYTES) throw tooLarge();
      if (beginning.length < BEGINNING_BYTES) {
        beginning = Buffer.concat([beginning, chunk]).subarray(0, BEGINNING_BYTES);
      }
      yield chunk;
    }
  };
  // The file is opened here and not by the stream, which could otherwise create it after `rm` below has run.
  const file = await openNew(temporary);
  try {
    await pipeline(body, count, file.createWriteStream(), { signal }).finally(() => file.close());
    if (size === 0 || !beginsLike(kind, beginning)) return false;
    await renameWhole(temporary, path);
    return true;
  } catch (error) {
    throw error instanceof RequestError ? error : unwrittenWork('Failed to save the download', error);
  } finally {
    // A temporary file that can't be removed does no harm, and the download may have succeeded.
    await rm(temporary, { force: true }).catch(() => undefined);
  }
}
