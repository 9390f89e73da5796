import fs from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { LockedPdf, PageSize, PdfProblem } from '@orvend/bridge-contract';
import { decodeText } from '@orvend/platform-tools';
import * as z from 'zod';
import { RequestError } from '../tools/error-message';
import { isBeingCopied } from '../folder-watcher';
import { withFile } from '../files/held-files';
import type { HeldFile } from '../files/held-files';
import { logger } from '../tools/logger';
import { PdfOpener } from '../pdf-looks/pdf-opening';
import { PageSizeReader } from '../pdf-looks/pdf-page-sizes';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { SchemaOf } from './argument';
import { read } from './argument';
import type { PagePaths } from './page-paths';
import { fileRecord, pathIn } from './page-paths';

/** Takes the system's number for an open file, as the one in `fs/promises` doesn't. */
const readFile = promisify(fs.readFile);
/** The largest file that is read for the page. */
const MAX_FILE_BYTES = 512 * 1024 * 1024;

const lockedFile = fileRecord.extend({
  password: z.string().exactOptional(),
}) satisfies SchemaOf<LockedPdf>;

/** What looks into documents, each in a thread of its own. */
export interface DocumentReaders {
  /** Fails when the page sizes can't be read. */
  readonly pageSizes: Pick<PageSizeReader, 'read'>;
  readonly pdfs: { problemOf(file: string, password?: string): Promise<PdfProblem | null> };
}

/** Requests that read files and look into documents. */
export function registerDocumentHandlers(
  registry: RequestRegistry,
  { guard, looks }: PagePaths,
  dataFolder: string,
  { pageSizes, pdfs }: DocumentReaders = { pageSizes: new PageSizeReader(), pdfs: new PdfOpener() },
): void {
  /** Null when the path is no regular file, or when its content is longer than a text can be. */
  const readWhole = async (path: string, as: 'text' | 'base64', ...alsoIn: string[]): Promise<string | null> => {
    try {
      return await withFile(guard, path, (file) => contentOf(file, as), { alsoIn });
    } catch (error) {
      if (error instanceof RequestError && error.code !== 'ENOENT') throw error;
      return null;
    }
  };

  registry.handle('file:read-text', (argument) => readWhole(pathIn(argument), 'text', join(dataFolder, 'run-logs')));

  registry.handle('file:read-bytes', (argument) => readWhole(pathIn(argument), 'base64'));

  registry.handle('file:size', async (argument) => {
    const path = pathIn(argument);
    const found = (await guard.allows(path)) && (await looks.entry(path).catch(() => null));
    return found && found.kind === 'file' ? found.size : 0;
  });

  /** `otherwise` for a file that is refused, too large or can't be looked into. */
  const lookInto = async <T>(path: string, otherwise: T, look: (file: string) => Promise<T>): Promise<T> => {
    try {
      return await withFile(guard, path, async ({ path: file, size }) =>
        size > MAX_FILE_BYTES ? otherwise : look(file),
      );
    } catch (error) {
      logger.warn('A document could not be looked into', { error: redactedMessage(error) });
      return otherwise;
    }
  };
  const pageSizesOf = (argument: unknown, as: 'shown' | 'defined'): Promise<PageSize[]> =>
    lookInto(pathIn(argument), [], (file) => pageSizes.read(file, as));
  registry.handle('file:page-sizes', (argument) => pageSizesOf(argument, 'defined'));
  registry.handle('file:shown-page-sizes', (argument) => pageSizesOf(argument, 'shown'));

  registry.handle('file:pdf-problem', (argument) => {
    const { filePath, password } = read(lockedFile, argument, 'Invalid file');
    return lookInto(filePath, null, async (file) => {
      const problem = await pdfs.problemOf(file, password);
      return problem === 'damaged-file' && (await isBeingCopied(looks, filePath)) ? 'file-in-use' : problem;
    });
  });
}

async function contentOf({ fd, size }: HeldFile, as: 'text' | 'base64'): Promise<string> {
  if (size > MAX_FILE_BYTES) throw new RequestError('unreadable', 'File too large');
  const content = await readFile(fd);
  const text = as === 'text' ? await decodeText(content) : content.toString(as);
  if (text !== undefined) return text;
  const message =
    "The file is written in an old encoding, and it can't be told which letters it holds. Save it as UTF-8.";
  throw new RequestError('unreadable', message);
}
