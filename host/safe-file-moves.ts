import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { access, chmod, copyFile, link, lstat, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { renameWithRetryAsync } from './atomic-file';
import { RequestError, errorCode } from './error-message';
import { looksFromHere } from './folder-looks';

/** Writes a file whole or not at all: one that has the name already gives way to nothing less. */
export async function writeWhole(path: string, data: string | Uint8Array): Promise<void> {
  // A link stays, and the file that it leads to is written, also when that is yet to be made.
  const { target } = await looksFromHere.place(resolve(path));
  await mkdir(dirname(target), { recursive: true });
  const former = await stat(target).catch(() => null);
  // A rename would replace a write-protected file as well.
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

/** A process that is killed half-way, or a full disk, must leave nothing behind that looks like a document. */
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
 * Moves a file to a new name and never replaces another; the source goes only after the target holds the content. Missing
 * folders are made, but none outside of `within`, which has to be there.
 */
export async function moveNew(source: string, target: string, within?: string): Promise<void> {
  if (within === undefined) await mkdir(dirname(target), { recursive: true });
  else await makeFoldersIn(within, dirname(target));
  try {
    if (!(await linkNew(source, target))) await copyWhole(source, target);
  } catch (error) {
    throw isTaken(error) ? destinationExists(error) : error;
  }
  // The file is where it belongs; a name that can't be removed stays beside it.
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

/** False where hard links don't work: other volumes, some file systems, missing rights. */
async function linkNew(source: string, target: string): Promise<boolean> {
  // A moved link might lead nowhere from its new place.
  if ((await lstat(source)).isSymbolicLink()) return false;
  try {
    await link(source, target);
    return true;
  } catch (error) {
    if (isTaken(error)) throw error;
    return false;
  }
}

/** Never replaces another file. */
async function renameNew(file: string, target: string): Promise<void> {
  if (await linkNew(file, target)) return removeQuietly(file);
  // A rename replaces whatever stands at its target, so an empty file takes the name first, or finds it taken.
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
