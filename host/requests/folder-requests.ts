import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { CreatedFolder, RunPlaces } from '@orvend/bridge-contract';
import * as z from 'zod';
import { checkRunFolders } from '../files/folder-checks';
import { isFile, isFolder, scanFolder } from '../files/folder-scan';
import { withEntry } from '../files/held-files';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { ArgumentOf, SchemaOf } from './argument';
import { read, readFields } from './argument';
import type { PagePaths } from './page-paths';
import { pathIn, pathText } from './page-paths';

const MAX_FOLDER_NAME = 64;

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

/** Requests that look at folders, and the one that makes a folder for results. */
export function registerFolderHandlers(registry: RequestRegistry, paths: PagePaths): void {
  const { guard, looks } = paths;
  const isReadable = async (path: string): Promise<boolean> =>
    (await guard.allows(path)) && (await isFile(looks, path)) && (await looks.canRead(path).catch(() => false));

  registry.handle('folder:exists', async (argument) => isFolder(looks, await paths.allowedOrNone(pathIn(argument))));

  registry.handle('folder:scan', async (argument) => scanFolder(looks, await paths.allowedOrNone(pathIn(argument))));

  registry.handle('folder:check-run', async (argument) => {
    const { sourceFolder, destFolder, stepFiles } = readFields(runPlaces, argument);
    const folders = [sourceFolder, destFolder].map((folder) => paths.allowedOrNone(folder));
    const [documentsFolder = '', resultsFolder = ''] = await Promise.all(folders);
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
    const path = await paths.allowedOrNone(pathIn(argument));
    if (path === '') return [];
    return (await isFile(looks, path)) ? [path] : orEmpty(looks.documents(path));
  });

  registry.handle('folder:file-sizes', async (argument) => {
    const { folder, names } = read(fileNames, argument, 'Invalid file names');
    const states = (await guard.allows(folder)) ? await orEmpty(looks.fileStates(folder, names)) : [];
    return names.map((_, index) => Number.parseInt(states[index] ?? '', 10) || 0);
  });

  registry.handle('folder:list-tree', async (argument) => {
    const folder = await paths.allowedOrNone(pathIn(argument));
    return folder ? orEmpty(looks.tree(folder)) : [];
  });

  registry.handle('folder:create-results', (argument) => {
    const { parent, name } = readFields(newFolder, argument);
    return createFolder(paths, parent, name);
  });
}

async function createFolder({ guard, looks }: PagePaths, parent: string, name: string): Promise<CreatedFolder> {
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
}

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
