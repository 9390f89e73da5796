import { chmod, mkdir, mkdtemp, readFile, rm, stat, unlink } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { errorMessage } from '../error-message';
import { checkRunFolders } from '../folder-checks';
import type { RunFolderCheck } from '../folder-checks';
import { isFile, isFolder, listDocuments, listTree, scanFolder } from '../folder-scan';
import { inSlices } from '../in-slices';
import { logger } from '../logger';
import { leadsInto } from '../path-guard';
import type { PathGuard } from '../path-guard';
import { PageSizeReader } from '../pdf-page-sizes';
import { redactedMessage } from '../redact';
import type { RequestRegistry } from '../request-registry';
import { copyNew, moveNew, writeWhole } from '../safe-file-moves';
import { isFilledText, isRecord, isText } from '../shapes';

/** The largest file that is read for the page. */
const MAX_FILE_BYTES = 512 * 1024 * 1024;
const MAX_FOLDER_NAME = 64;
const FILES_REMOVED_AT_ONCE = 256;

/** The page reads a failure's cause from the name that its message begins with. */
const NOT_ALLOWED = 'EACCES: Path not allowed';

type CreatedFolder = { path: string } | { error: string };

export function registerFileHandlers(
  registry: RequestRegistry,
  guard: PathGuard,
  dataFolder: string,
  pageSizes: Pick<PageSizeReader, 'read'> = new PageSizeReader(),
): void {
  const allowed = (path: unknown): path is string => isFilledText(path) && guard.allows(path);
  const assertAllowed = (path: unknown): string => {
    if (!allowed(path)) throw new Error(NOT_ALLOWED);
    return path;
  };
  const assertBothAllowed = (argument: unknown): [source: string, target: string] => {
    const { sourcePath, destPath } = isRecord(argument) ? argument : {};
    return [assertAllowed(sourcePath), assertAllowed(destPath)];
  };

  registry.handle('file:write-text', async (argument) => {
    const { filePath, content } = isRecord(argument) ? argument : {};
    const file = assertAllowed(filePath);
    if (!isText(content)) throw new Error('Invalid file content');
    try {
      await writeWhole(file, content);
    } catch (error) {
      logger.error('Text write failed', { error: redactedMessage(error) });
      throw new Error(`Failed to write file: ${errorMessage(error)}`, { cause: error });
    }
  });

  registry.handle('file:read-text', async (argument) => {
    const file = pathOf(argument);
    const isRunLog = isFilledText(file) && leadsInto(file, join(dataFolder, 'run-logs'));
    return readWhole(isRunLog ? file : assertAllowed(file), 'utf8');
  });

  registry.handle('file:read-bytes', (argument) => readWhole(assertAllowed(pathOf(argument)), 'base64'));

  registry.handle('file:size', async (argument) => {
    const file = pathOf(argument);
    return allowed(file) ? ((await sizeOfFile(file)) ?? 0) : 0;
  });

  registry.handle('file:write-bytes', async (argument) => {
    const { filePath, base64 } = isRecord(argument) ? argument : {};
    const file = assertAllowed(filePath);
    if (!isText(base64)) throw new Error('Invalid file content');
    await orFail('write', () => writeWhole(file, Buffer.from(base64, 'base64')));
  });

  registry.handle('file:delete', async (argument) => {
    const file = assertAllowed(pathOf(argument));
    if (await isFile(file)) await orFail('delete', () => unlink(file));
  });

  registry.handle('file:move', async (argument) => {
    const [source, target] = assertBothAllowed(argument);
    if (!(await isFile(source))) throw new Error('ENOENT: Source file not found');
    if (await exists(target)) throw new Error('Destination already exists');
    await orFail('move', () => moveNew(source, target));
  });

  registry.handle('file:copy', async (argument) => {
    const [source, target] = assertBothAllowed(argument);
    await orFail('copy', () => copyNew(source, target));
  });

  registry.handle('file:page-sizes', async (file) => {
    try {
      const size = allowed(file) ? await sizeOfFile(file) : null;
      return allowed(file) && size !== null && size <= MAX_FILE_BYTES ? await pageSizes.read(file) : [];
    } catch (error) {
      logger.warn('Page sizes could not be read', { error: redactedMessage(error) });
      return [];
    }
  });

  registry.handle('folder:exists', (folder) => allowed(folder) && isFolder(folder));

  registry.handle('folder:scan', (folder) => scanFolder(allowed(folder) ? folder : ''));

  registry.handle('folder:check-run', async (argument): Promise<RunFolderCheck> => {
    const { sourceFolder, destFolder } = isRecord(argument) ? argument : {};
    const check = await checkRunFolders(
      allowed(sourceFolder) ? sourceFolder : '',
      allowed(destFolder) ? destFolder : '',
    );
    // One finding for one folder: a refused results folder reads as missing.
    return isFilledText(destFolder) && !allowed(destFolder) ? { ...check, destExists: false } : check;
  });

  registry.handle('folder:list-supported', async (path) => {
    if (!allowed(path)) return [];
    if (await isFile(path)) return [path];
    return orEmpty(listDocuments(path).then(({ supported }) => [...supported]));
  });

  registry.handle('folder:list-tree', (folder) => (allowed(folder) ? orEmpty(listTree(folder)) : []));

  registry.handle('folder:create-results', async (argument): Promise<CreatedFolder> => {
    const { parent, name } = isRecord(argument) ? argument : {};
    if (!allowed(parent)) return { error: 'That folder is not one Ostrel Orvend may write to.' };
    if (!isText(name) || !isSafeFolderName(name.trim())) return { error: 'That is not a usable folder name.' };
    const path = join(parent, name.trim());
    try {
      if (!(await isFolder(parent))) return { error: 'The documents folder no longer exists.' };
      // A link of that name may lead elsewhere, and the grant would follow it.
      if (!guard.allows(path)) return { error: 'That folder is not one Ostrel Orvend may write to.' };
      if (!(await isFolder(path))) await mkdir(path);
      guard.grantDir(path);
      return { path };
    } catch (error) {
      logger.warn('Folder creation failed', { error: redactedMessage(error) });
      return { error: 'The folder could not be created.' };
    }
  });

  registry.handle('temp:create', async () => {
    const root = guard.tempRoot();
    // Every user of this machine needs it, as the system's own temporary folder; each run's folder is private.
    if (await mkdir(root, { recursive: true })) await chmod(root, 0o1777);
    const folder = await mkdtemp(join(root, 'run-'));
    guard.grantDir(folder);
    return folder;
  });

  registry.handle('temp:remove', async (folder) => {
    if (!isText(folder) || !guard.isTempSubdir(folder)) {
      logger.warn('Refused to clean up outside the temp root');
      return;
    }
    await removeFolder(folder).catch((error: unknown) => {
      logger.warn('Failed to clean up temp dir', { error: redactedMessage(error) });
    });
  });
}

/** Some callers send the path alone, others a record. */
const pathOf = (argument: unknown): unknown => (isRecord(argument) ? argument['filePath'] : argument);

/** Null when there is no regular file, or its text is longer than the language allows. */
async function readWhole(file: string, encoding: 'utf8' | 'base64'): Promise<string | null> {
  const size = await sizeOfFile(file);
  if (size === null) return null;
  if (size > MAX_FILE_BYTES) throw new Error('File too large');
  try {
    return (await readFile(file)).toString(encoding);
  } catch {
    return null;
  }
}

const sizeOfFile = (path: string): Promise<number | null> =>
  stat(path).then(
    (found) => (found.isFile() ? found.size : null),
    () => null,
  );

const exists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );

/** Its files go first, in small groups: removed all at once, tens of thousands hold up every other request. */
async function removeFolder(folder: string): Promise<void> {
  for await (const files of inSlices(await orEmpty(listTree(folder)), FILES_REMOVED_AT_ONCE)) {
    // What resists is reported by the removal of the whole.
    await Promise.allSettled(files.map((file) => unlink(join(folder, file))));
  }
  await rm(folder, { recursive: true, force: true });
}

/** Keeps the system's message whole, since the page reads the cause from it. */
async function orFail(what: 'write' | 'delete' | 'move' | 'copy', action: () => Promise<void>): Promise<void> {
  try {
    await action();
  } catch (error) {
    throw new Error(`Failed to ${what} file: ${errorMessage(error)}`, { cause: error });
  }
}

/** A folder that can't be listed counts as empty here. */
const orEmpty = (files: Promise<string[]>): Promise<string[]> => files.catch(() => []);

/** One segment of a path that every system takes and no listing hides. */
const isSafeFolderName = (name: string): boolean =>
  name !== '' &&
  name.length <= MAX_FOLDER_NAME &&
  !name.startsWith('.') &&
  // eslint-disable-next-line no-control-regex
  !/[\\/:*?"<>|\x00-\x1f]/.test(name) &&
  basename(name) === name;
