/*
 * Answers the page's questions about folders and creates the folder for results. The questions are
 * answered through seen, while createFolder asks the guard itself and looks through looks. For
 * listings, noneIfGone decides which failures count as an empty result. Creation answers its
 * refusals with a text for the person instead of failing the request.
 */
import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { CreatedFolder, RunPlaces } from '@orvend/bridge-contract';
import * as z from 'zod';
import { DRIVE_MISSING } from '../files/drives';
import { checkRunFolders } from '../files/folder-checks';
import { isFile, isFolder, scanFolder } from '../files/folder-scan';
import { withEntry } from '../files/held-files';
import type { Looks } from '../folder-looks';
import { errorCode, isClosed, noneIfGone } from '../tools/error-message';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import type { RequestRegistry } from './request-registry';
import type { ArgumentOf, SchemaOf } from './argument';
import { read, readFields } from './argument';
import type { PagePaths } from './page-paths';
import { pathIn, pathText } from './page-paths';

const MAX_FOLDER_NAME = 64;

/**
 * A single entry that is no text empties the whole list of step files; the two folders are still
 * checked.
 */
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
/**
 * A name that is no text becomes empty, which isSafeFolderName refuses, so the page gets an
 * explanation and not a failed request.
 */
const newFolder = z.object({
  parent: pathText,
  name: z
    .string()
    .catch('')
    .transform((name) => name.trim()),
}) satisfies SchemaOf<ArgumentOf<'folder:create-results'>>;

/** Requests that look at folders, and the one that makes a folder for results. */
export function registerFolderHandlers(registry: RequestRegistry, paths: PagePaths): void {
  const { seen } = paths;

  // The person is asked for another folder where the drive is missing, as where the folder has gone.
  registry.handle('folder:exists', (argument) => isFolder(seen, pathIn(argument)).catch(falseIfDriveMissing));

  registry.handle('folder:scan', (argument) => scanFolder(seen, pathIn(argument)));

  registry.handle('folder:check-run', async (argument) => {
    const { sourceFolder, destFolder, stepFiles } = readFields(runPlaces, argument);
    // Promise.all keeps the order, so files[index] is the state of stepFiles[index].
    const [check, files] = await Promise.all([
      checkRunFolders(seen, sourceFolder, destFolder),
      Promise.all(stepFiles.map((path) => stateOf(seen, path))),
    ]);
    const unreadableFiles = stepFiles.filter((_, index) => files[index] === 'unreadable');
    // For the files a, b and c with the states readable, unreadable and away, this adds isAway and
    // lists only b as unreadable. Both fields are added only when they apply, so an isAway from
    // the folder check is never overwritten with false.
    return {
      ...check,
      ...(files.includes('away') && { isAway: true }),
      ...(unreadableFiles.length > 0 && { unreadableFiles }),
    };
  });

  registry.handle('folder:list-supported', async (argument) => {
    const path = pathIn(argument);
    // The path of a single file is answered as a list of just that file.
    return (await isFile(seen, path)) ? [path] : seen.documents(path).catch(noneIfGone);
  });

  registry.handle('folder:file-sizes', async (argument) => {
    const { folder, names } = read(fileNames, argument, 'Invalid file names');
    const states = await seen.fileStates(folder, names).catch(noneIfGone);
    // Sizes belong to names by position, and the answer is as long as the list of names. The
    // leading digits of a state are the size; a missing state or one without digits gives 0.
    return names.map((_, index) => Number.parseInt(states[index] ?? '', 10) || 0);
  });

  registry.handle('folder:list-tree', (argument) => seen.tree(pathIn(argument)).catch(noneIfGone));

  registry.handle('folder:create-results', (argument) => {
    const { parent, name } = readFields(newFolder, argument);
    return createFolder(paths, parent, name);
  });
}

async function createFolder({ guard, looks }: PagePaths, parent: string, name: string): Promise<CreatedFolder> {
  if (!(await guard.allows(parent))) return { error: 'That folder is not one Ostrel Orvend may write to.' };
  // Checked before the join, since a name such as ".." would lead out of the parent.
  if (!isSafeFolderName(name)) return { error: 'That is not a usable folder name.' };
  const path = join(parent, name);
  try {
    // Without this check, mkdir would fail on a missing parent and the person would only get the
    // general message below.
    if (!(await isFolder(looks, parent))) return { error: 'The documents folder no longer exists.' };
    // The name may belong to a link that leads elsewhere.
    if (!(await guard.allows(path))) return { error: 'That folder is not one Ostrel Orvend may write to.' };
    // An existing folder of this name is used as it is. If a file has the name, mkdir fails and
    // the general message is answered.
    if (!(await isFolder(looks, path))) await withEntry(guard, path, (entry) => mkdir(entry), path);
    // Also runs for a folder that existed before, and must succeed before the path is answered.
    await guard.keepDir(path);
    return { path };
  } catch (error) {
    logger.warn('Folder creation failed', { error: redactedMessage(error) });
    return { error: 'The folder could not be created.' };
  }
}

/**
 * Turns only a missing drive into the answer false; another error is thrown on and fails the
 * request.
 */
function falseIfDriveMissing(error: unknown): false {
  if (errorCode(error) === DRIVE_MISSING) return false;
  throw error;
}

/**
 * A path that is no file counts as unreadable, like a file that can't be read. An error while
 * looking means away, except where isClosed recognises it.
 */
async function stateOf(looks: Looks, file: string): Promise<'readable' | 'unreadable' | 'away'> {
  try {
    return (await isFile(looks, file)) && (await looks.canRead(file)) ? 'readable' : 'unreadable';
  } catch (error) {
    return isClosed(error) ? 'unreadable' : 'away';
  }
}

/** Whether a name is valid for a folder on every system and visible in listings. */
const isSafeFolderName = (name: string): boolean =>
  name !== '' &&
  name.length <= MAX_FOLDER_NAME &&
  !name.startsWith('.') &&
  // eslint-disable-next-line no-control-regex
  !/[\\/:*?"<>|\x00-\x1f]/.test(name) &&
  basename(name) === name;
