import { randomUUID } from 'node:crypto';
import { open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { RequestError } from '../tools/error-message';
import { renameWhole } from '../files/safe-file-moves';
import { BEGINNING_BYTES, beginsLike } from './file-kind';

const MIB = 1024 * 1024;
/** The page shows the same limit. */
export const MAX_DOWNLOAD_BYTES = 500 * MIB;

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
  const temporary = join(dirname(path), `.${randomUUID()}.tmp`);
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
  const file = await open(temporary, 'wx');
  try {
    await pipeline(body, count, file.createWriteStream(), { signal }).finally(() => file.close());
    if (size === 0 || !beginsLike(kind, beginning)) return false;
    await renameWhole(temporary, path);
    return true;
  } finally {
    // A temporary file that can't be removed does no harm, and the download may have succeeded.
    await rm(temporary, { force: true }).catch(() => undefined);
  }
}
