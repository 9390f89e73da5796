import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { access, chmod, copyFile, link, lstat, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { renameWithRetryAsync } from './atomic-file';
import { RequestError, errorCode } from './error-message';
import { looksFromHere } from './folder-looks';

/** Writes the whole file or nothing; an existing file is replaced only by the complete new one. */
export async function writeWhole(path: string, data: string | Uint8Array): Promise<void> {
  // Writes to the file that a link leads to, even if it doesn't exist yet; the link itself stays.
  const { target } = await looksFromHere.place(resolve(path));
  await mkdir(dirname(target), { recursive: true });
  const former = await stat(target).catch(() => null);
  // Checked here, since a rename would replace even a write-protected file.
  if (former) await access(target, constants.W_OK);
  await finishFirst(target, async (unfinished) => {
    await writeFile(unfinished, data, { flag: 'wx' });
    if (former) await chmod(unfinished, former.mode);
    await renameWithRetryAsync(unfinished, target);
  });
}

/** Copies a file to a new name, which appears with the whole content only; fails when something has that name. */
export async function copyNew(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  await copyWhole(source, target);
}

async function copyWhole(source: string, target: string): Promise<void> {
  await finishFirst(target, async (unfinished) => {
    await copyFile(source, unfinished, constants.COPYFILE_EXCL);
    await renameNew(unfinished, target);
  });
}

/** Makes a file under a hidden name first, so that a crash or a full disk leaves no half document. */
async function finishFirst(target: string, make: (unfinished: string) => Promise<void>): Promise<void> {
  const unfinished = join(dirname(target), `.${randomUUID()}.tmp`);
  try {
    await make(unfinished);
  } catch (error) {
    await removeQuietly(unfinished);
    throw error;
  }
}

/**
 * Moves a file to a new name and never replaces another file; the source is removed only after the target is complete.
 * Missing folders are created; with `within`, only those inside that folder, which must exist.
 */
export async function moveNew(source: string, target: string, within?: string): Promise<void> {
  if (within === undefined) await mkdir(dirname(target), { recursive: true });
  else await makeFoldersIn(within, dirname(target));
  try {
    if (!(await linkNew(source, target))) await copyWhole(source, target);
  } catch (error) {
    throw isTaken(error) ? destinationExists(error) : error;
  }
  // The move has succeeded even when the file can't be removed from its old place.
  await removeQuietly(source);
}

async function makeFoldersIn(start: string, folder: string): Promise<void> {
  let made = start;
  for (const name of relative(start, folder).split(sep).filter(Boolean)) {
    made = join(made, name);
    await mkdir(made).catch((error: unknown) => {
      if (!isTaken(error)) throw error;
    });
  }
}

export const destinationExists = (cause?: unknown): RequestError =>
  new RequestError('destination-exists', 'Destination already exists', { cause });

/** Gives a file a second name; false where that is impossible, as on another drive or some file systems. */
async function linkNew(source: string, target: string): Promise<boolean> {
  // A relative link would lead elsewhere from its new place, so its content is copied.
  if ((await lstat(source)).isSymbolicLink()) return false;
  try {
    await link(source, target);
    return true;
  } catch (error) {
    if (isTaken(error)) throw error;
    return false;
  }
}

/** Renames a file and never replaces another one. */
async function renameNew(file: string, target: string): Promise<void> {
  if (await linkNew(file, target)) return removeQuietly(file);
  // A rename would replace an existing file, so an empty file reserves the name first, and fails if the name is taken.
  await writeFile(target, '', { flag: 'wx' });
  try {
    await rename(file, target);
  } catch (error) {
    await removeQuietly(target);
    throw error;
  }
}

const removeQuietly = (file: string): Promise<void> => rm(file, { force: true }).catch(() => undefined);

const isTaken = (error: unknown): boolean => errorCode(error) === 'EEXIST';
