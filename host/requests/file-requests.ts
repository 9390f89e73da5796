import fs from 'node:fs';
import { mkdir, unlink } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import type {
  CreatedFolder,
  FileTransfer,
  LockedPdf,
  PageSize,
  PdfProblem,
  RunPlaces,
  RunResult,
} from '@orvend/bridge-contract';
import * as z from 'zod';
import { RequestError } from '../error-message';
import { unreadable, unwritten, unwrittenWork } from '../file-failures';
import { checkRunFolders } from '../folder-checks';
import type { Looks } from '../folder-looks';
import { isFile, isFolder, scanFolder } from '../folder-scan';
import { holdFile, notAllowed, withEntry, withFile } from '../held-files';
import type { HeldFile } from '../held-files';
import { logger } from '../logger';
import type { PathGuard } from '../path-guard';
import { PdfOpener } from '../pdf-opening';
import { PageSizeReader } from '../pdf-page-sizes';
import { redactedMessage } from '../redact';
import type { RequestRegistry } from '../request-registry';
import { RunFolders } from '../run-folders';
import { resultSource, RunResults } from '../run-results';
import { copyNew, destinationExists, moveNew, writeWhole } from '../safe-file-moves';
import type { ArgumentOf, SchemaOf } from './argument';
import { read, readFields } from './argument';

/** Takes the system's number for an open file, as the one in `fs/promises` doesn't. */
const readFile = promisify(fs.readFile);
/** The largest file that is read for the page. */
const MAX_FILE_BYTES = 512 * 1024 * 1024;
const MAX_FOLDER_NAME = 64;

/** Anything but a text reads as an empty path, which the guard refuses. */
const pathText = z.string().catch('');
const fileRecord = z.object({ filePath: pathText });
const transfer = z.object({ sourcePath: pathText, destPath: pathText }) satisfies SchemaOf<FileTransfer>;
/** The id of a run is also the name of a file in the data folder, so it may contain no separators. */
const runId = z.string().regex(/^[\w-]+$/);
const runResult = z.object({
  runId,
  resultsFolder: z.string().min(1),
  set: z.number(),
  completes: z.array(resultSource).exactOptional(),
}) satisfies SchemaOf<RunResult>;
const runToNote = z.object({
  runId,
  documents: z.array(z.string()),
  resultsFolder: z.string(),
}) satisfies SchemaOf<ArgumentOf<'run:begin'>>;
const resultMove = z.object({ result: runResult.optional() });
const runIds = z.array(z.unknown()).transform((ids) => ids.filter((id) => runId.safeParse(id).success).map(String));
const textFile = z.object({
  filePath: pathText,
  content: z.string(),
}) satisfies SchemaOf<ArgumentOf<'file:write-text'>>;
const binaryFile = z.object({
  filePath: pathText,
  base64: z.string(),
}) satisfies SchemaOf<ArgumentOf<'file:write-bytes'>>;
const lockedFile = fileRecord.extend({
  password: z.string().exactOptional(),
}) satisfies SchemaOf<LockedPdf>;
const runPlaces = z.object({
  sourceFolder: pathText,
  destFolder: pathText,
  stepFiles: z.array(z.string()).catch([]),
}) satisfies SchemaOf<RunPlaces>;
/** Names only: a path would lead out of the folder. */
const fileNames = z.object({
  folder: pathText,
  names: z.array(z.string().refine((name) => basename(name) === name && !name.startsWith('.'))),
}) satisfies SchemaOf<ArgumentOf<'folder:file-sizes'>>;
const newFolder = z.object({
  parent: pathText,
  name: z
    .string()
    .catch('')
    .transform((name) => name.trim()),
}) satisfies SchemaOf<ArgumentOf<'folder:create-results'>>;

export function registerFileHandlers(
  registry: RequestRegistry,
  guard: PathGuard,
  looks: Looks,
  dataFolder: string,
  /** Fails when the page sizes can't be read. */
  pageSizes: Pick<PageSizeReader, 'read'> = new PageSizeReader(),
  pdfs: { problemOf(file: string, password?: string): Promise<PdfProblem | null> } = new PdfOpener(),
): void {
  const assertAllowed = async (path: string, ...alsoIn: string[]): Promise<string> => {
    if (!(await guard.allows(path, ...alsoIn))) throw notAllowed();
    return path;
  };
  /** For requests that move, delete or create an entry: they change a link itself and not the file that it leads to. */
  const assertEntryAllowed = async (path: string): Promise<string> => {
    if (!(await guard.allowsEntry(path))) throw notAllowed();
    return path;
  };
  /** The path, or an empty text when the page may not use the path. */
  const allowedOr = async (path: string): Promise<string> => ((await guard.allows(path)) ? path : '');
  const sizeOfFile = async (path: string): Promise<number | null> => {
    const found = await looks.entry(path).catch(() => null);
    return found?.kind === 'file' ? found.size : null;
  };
  const isReadable = async (path: string): Promise<boolean> =>
    (await guard.allows(path)) && (await isFile(looks, path)) && (await looks.canRead(path).catch(() => false));
  /** Null when the path is no regular file, or when its content is longer than a text can be. */
  const readWhole = async (path: string, encoding: 'utf8' | 'base64', ...alsoIn: string[]): Promise<string | null> => {
    try {
      return await withFile(guard, path, (file) => contentOf(file, encoding), { alsoIn });
    } catch (error) {
      if (error instanceof RequestError && error.code !== 'ENOENT') throw error;
      return null;
    }
  };
  const contentOf = async ({ fd, size }: HeldFile, encoding: 'utf8' | 'base64'): Promise<string> => {
    if (size > MAX_FILE_BYTES) throw new RequestError('unreadable', 'File too large');
    return (await readFile(fd)).toString(encoding);
  };

  /** The path is that of the file that changes. */
  const orFail = async (
    what: 'write' | 'delete' | 'move' | 'copy',
    path: string,
    action: () => Promise<void>,
  ): Promise<void> => {
    try {
      await action();
    } catch (error) {
      const explain = (await guard.isTempSubdir(path)) ? unwrittenWork : unwritten;
      throw explain(`Failed to ${what} file`, error);
    }
  };

  registry.handle('file:write-text', async (argument) => {
    const file = await assertAllowed(pathIn(argument));
    const { content } = read(textFile, argument, 'Invalid file content');
    await orFail('write', file, () => writeWhole(guard, file, content)).catch((error: unknown) => {
      logger.error('Text write failed', { error: redactedMessage(error) });
      throw error;
    });
  });

  registry.handle('file:read-text', (argument) => readWhole(pathIn(argument), 'utf8', join(dataFolder, 'run-logs')));

  registry.handle('file:read-bytes', (argument) => readWhole(pathIn(argument), 'base64'));

  registry.handle('file:size', async (argument) => (await sizeOfFile(await allowedOr(pathIn(argument)))) ?? 0);

  registry.handle('file:write-bytes', async (argument) => {
    const file = await assertAllowed(pathIn(argument));
    const { base64 } = read(binaryFile, argument, 'Invalid file content');
    await orFail('write', file, () => writeWhole(guard, file, Buffer.from(base64, 'base64')));
  });

  registry.handle('file:delete', async (argument) => {
    const file = await assertEntryAllowed(pathIn(argument));
    if (await isFile(looks, file))
      await orFail('delete', file, () => withEntry(guard, file, (entry) => unlink(entry), file));
  });

  registry.handle('file:move', async (argument) => {
    const { sourcePath, destPath } = readFields(transfer, argument);
    // Every result of a run is moved here, so the two checks run at the same time.
    const [source, target] = await Promise.all([assertEntryAllowed(sourcePath), assertEntryAllowed(destPath)]);
    const { result } = read(resultMove, argument, 'Invalid result');
    const [found, taken] = await Promise.all([
      looks.entry(source).catch(() => null),
      // The move of a result makes this check itself.
      result ? null : looks.entry(target),
    ]);
    if (found?.kind !== 'file') throw new RequestError('ENOENT', 'ENOENT: Source file not found');
    if (taken) throw destinationExists();
    await orFail('move', target, () =>
      result ? results.save(result, source, found.size, target) : moveNew(guard, source, target),
    );
  });

  registry.handle('file:copy', async (argument) => {
    const { sourcePath, destPath } = readFields(transfer, argument);
    const target = await assertEntryAllowed(destPath);
    const source = await holdFile(guard, sourcePath).catch((error: unknown) => {
      throw unreadable(error);
    });
    await orFail('copy', target, () => copyNew(guard, source, target)).finally(() => source.close());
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
    return lookInto(filePath, null, (file) => pdfs.problemOf(file, password));
  });

  registry.handle('folder:exists', async (argument) => isFolder(looks, await allowedOr(pathIn(argument))));

  registry.handle('folder:scan', async (argument) => scanFolder(looks, await allowedOr(pathIn(argument))));

  registry.handle('folder:check-run', async (argument) => {
    const { sourceFolder, destFolder, stepFiles } = readFields(runPlaces, argument);
    const [documentsFolder, resultsFolder] = await Promise.all([allowedOr(sourceFolder), allowedOr(destFolder)]);
    const [check, areReadable] = await Promise.all([
      checkRunFolders(looks, documentsFolder, resultsFolder),
      Promise.all(stepFiles.map(isReadable)),
    ]);
    const unreadableFiles = stepFiles.filter((_, index) => !areReadable[index]);
    return {
      ...check,
      // A results folder that the page may not use is reported as missing.
      destExists: check.destExists && (!destFolder || resultsFolder !== ''),
      ...(unreadableFiles.length > 0 && { unreadableFiles }),
    };
  });

  registry.handle('folder:list-supported', async (argument) => {
    const path = await allowedOr(pathIn(argument));
    if (path === '') return [];
    return (await isFile(looks, path)) ? [path] : orEmpty(looks.documents(path));
  });

  registry.handle('folder:file-sizes', async (argument) => {
    const { folder, names } = read(fileNames, argument, 'Invalid file names');
    const states = (await guard.allows(folder)) ? await orEmpty(looks.fileStates(folder, names)) : [];
    return names.map((_, index) => Number.parseInt(states[index] ?? '', 10) || 0);
  });

  registry.handle('folder:list-tree', async (argument) => {
    const folder = await allowedOr(pathIn(argument));
    return folder ? orEmpty(looks.tree(folder)) : [];
  });

  registry.handle('folder:create-results', async (argument): Promise<CreatedFolder> => {
    const { parent, name } = readFields(newFolder, argument);
    if (!(await guard.allows(parent))) return { error: 'That folder is not one Ostrel Orvend may write to.' };
    if (!isSafeFolderName(name)) return { error: 'That is not a usable folder name.' };
    const path = join(parent, name);
    try {
      if (!(await isFolder(looks, parent))) return { error: 'The documents folder no longer exists.' };
      // The name may belong to a link that leads elsewhere.
      if (!(await guard.allows(path))) return { error: 'That folder is not one Ostrel Orvend may write to.' };
      if (!(await isFolder(looks, path))) await withEntry(guard, path, (entry) => mkdir(entry), path);
      await guard.keepDir(path);
      return { path };
    } catch (error) {
      logger.warn('Folder creation failed', { error: redactedMessage(error) });
      return { error: 'The folder could not be created.' };
    }
  });

  const results = new RunResults(dataFolder, guard, looks);
  registry.handle('run:begin', (argument) => {
    const { runId: id, documents, resultsFolder } = read(runToNote, argument, 'Invalid run');
    results.makeRoom(id, documents, resultsFolder);
  });
  registry.handle('run:documents-done', (argument) => results.documentsDone(read(runIds, argument, 'Invalid runs')));
  registry.handle('run:forget', (argument) => results.forget(read(runId, argument, 'Invalid run')));

  const temporary = new RunFolders(dataFolder, guard, looks);
  registry.handle('temp:create', () => temporary.create());
  registry.handle('temp:remove', (argument) => temporary.remove(pathIn(argument)));
  temporary.removeLeftBehind().catch((error: unknown) => {
    logger.warn('Failed to clean up after an earlier launch', { error: redactedMessage(error) });
  });
}

/** Some callers send the path alone, others a record. */
const pathIn = (argument: unknown): string => fileRecord.safeParse(argument).data?.filePath ?? pathText.parse(argument);

/** A folder that can't be listed counts as empty here. */
const orEmpty = (files: Promise<string[]>): Promise<string[]> => files.catch(() => []);

/** Whether a name is valid for a folder on every system and visible in listings. */
const isSafeFolderName = (name: string): boolean =>
  name !== '' &&
  name.length <= MAX_FOLDER_NAME &&
  !name.startsWith('.') &&
  // eslint-disable-next-line no-control-regex
  !/[\\/:*?"<>|\x00-\x1f]/.test(name) &&
  basename(name) === name;
