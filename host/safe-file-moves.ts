import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, link, lstat, mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorCode } from './error-message';

/** Copies a file to a new name, which appears with the whole content only; fails when something has that name. */
export async function copyNew(source: string, target: string): Promise<void> {
  const folder = dirname(target);
  await mkdir(folder, { recursive: true });
  // A process that is killed half-way must leave nothing behind that looks like a document.
  const unfinished = join(folder, `.${randomUUID()}.tmp`);
  try {
    await copyFile(source, unfinished, constants.COPYFILE_EXCL);
    await renameNew(unfinished, target);
  } catch (error) {
    await removeQuietly(unfinished);
    throw error;
  }
}

/** Moves a file to a new name and never replaces another; the source goes only after the target holds the content. */
export async function moveNew(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  try {
    if (!(await linkNew(source, target))) await copyNew(source, target);
  } catch (error) {
    throw isTaken(error) ? new Error('Destination already exists', { cause: error }) : error;
  }
  // The file is where it belongs; a name that can't be removed stays beside it.
  await removeQuietly(source);
}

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

/** A rename replaces whatever stands at its target, so an empty file takes the name first, or finds it taken. */
async function renameNew(file: string, target: string): Promise<void> {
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
