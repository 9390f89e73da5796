/*
 * Writes, deletes, moves and copies files for the page. A handler first gets the paths it may use
 * and then makes the change, mostly through helpers that take the guard as well. Failures of the
 * change itself go through orFail, which names the operation, while earlier refusals reach the
 * caller as they were thrown.
 */
import { unlink } from 'node:fs/promises';
import type { FileTransfer } from '@orvend/bridge-contract';
import * as z from 'zod';
import { RequestError } from '../tools/error-message';
import { unreadable, unwritten, unwrittenWork } from '../files/file-failures';
import { isFile } from '../files/folder-scan';
import { holdFile, withEntry } from '../files/held-files';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { RunResults } from '../runs/run-results';
import { copyNew, destinationExists, moveNew, writeWhole } from '../files/safe-file-moves';
import type { ArgumentOf, SchemaOf } from './argument';
import { read, readFields } from './argument';
import type { PagePaths } from './page-paths';
import { pathIn, pathText } from './page-paths';
import { runResult } from './run-requests';

const transfer = z.object({ sourcePath: pathText, destPath: pathText }) satisfies SchemaOf<FileTransfer>;
/**
 * Read apart from the paths and without a fallback: a malformed result has to fail the request,
 * since taking it for a missing one would turn the move into a plain one.
 */
const resultMove = z.object({ result: runResult.optional() });
const textFile = z.object({
  filePath: pathText,
  content: z.string(),
}) satisfies SchemaOf<ArgumentOf<'file:write-text'>>;
const binaryFile = z.object({
  filePath: pathText,
  base64: z.string(),
}) satisfies SchemaOf<ArgumentOf<'file:write-bytes'>>;

/** Requests that write, move, copy and delete files. */
export function registerFileHandlers(registry: RequestRegistry, paths: PagePaths, results: RunResults): void {
  const { guard, looks } = paths;

  /** The path is that of the file that changes. */
  const orFail = async (
    what: 'write' | 'delete' | 'move' | 'copy',
    path: string,
    action: () => Promise<void>,
  ): Promise<void> => {
    try {
      await action();
    } catch (error) {
      // The place of the changed file decides the explanation: one in a temporary folder gets
      // unwrittenWork, another gets unwritten.
      const explain = (await guard.isTempSubdir(path)) ? unwrittenWork : unwritten;
      throw explain(`Failed to ${what} file`, error);
    }
  };

  registry.handle('file:write-text', async (argument) => {
    // The path comes first, so a refused path is reported as such even when the content is invalid
    // too.
    const file = await paths.allowed(pathIn(argument));
    const { content } = read(textFile, argument, 'Invalid file content');
    await orFail('write', file, () => writeWhole(guard, file, content)).catch((error: unknown) => {
      logger.error('Text write failed', { error: redactedMessage(error) });
      throw error;
    });
  });

  registry.handle('file:write-bytes', async (argument) => {
    const file = await paths.allowed(pathIn(argument));
    const { base64 } = read(binaryFile, argument, 'Invalid file content');
    await orFail('write', file, () => writeWhole(guard, file, Buffer.from(base64, 'base64')));
  });

  registry.handle('file:delete', async (argument) => {
    const file = await paths.allowedEntry(pathIn(argument));
    // Where this is no file, nothing is deleted and the request still succeeds.
    if (await isFile(looks, file))
      await orFail('delete', file, () => withEntry(guard, file, (entry) => unlink(entry), file));
  });

  registry.handle('file:move', async (argument) => {
    const { sourcePath, destPath } = readFields(transfer, argument);
    // Every result of a run is moved here, so the two checks run at the same time.
    const [source, target] = await Promise.all([paths.allowedEntry(sourcePath), paths.allowedEntry(destPath)]);
    const { result } = read(resultMove, argument, 'Invalid result');
    // A source that can't be looked up counts as missing. The look at the target has no such
    // catch, so its failure fails the request.
    const [found, taken] = await Promise.all([
      looks.entry(source).catch(() => null),
      // The move of a result makes this check itself.
      result ? null : looks.entry(target),
    ]);
    // A folder as the source gets the same answer as a missing file.
    if (found?.kind !== 'file') throw new RequestError('ENOENT', 'ENOENT: Source file not found');
    // An existing target is refused, not overwritten.
    if (taken) throw destinationExists();
    await orFail('move', target, () =>
      result ? results.save(result, source, target) : moveNew(guard, source, target),
    );
  });

  registry.handle('file:copy', async (argument) => {
    const { sourcePath, destPath } = readFields(transfer, argument);
    // The target is checked before the source is opened, so a refused target leaves no open file
    // behind.
    const target = await paths.allowedEntry(destPath);
    const source = await holdFile(guard, sourcePath).catch((error: unknown) => {
      // Outside orFail, because this is a failure to read and should not be explained as a failed
      // write.
      throw unreadable(error);
    });
    // The held source is closed whether the copy succeeds or fails.
    await orFail('copy', target, () => copyNew(guard, source, target)).finally(() => source.close());
  });
}
