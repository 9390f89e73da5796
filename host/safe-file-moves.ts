import { constants } from 'node:fs';
import { copyFile, link, lstat, mkdir, unlink } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Copies a file to a new name; fails when something has that name. A copy that breaks off is taken away again. */
export async function copyNew(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  await copyFile(source, target, constants.COPYFILE_EXCL);
}

/** Moves a file to a new name and never replaces another; the source goes only after the target holds the content. */
export async function moveNew(source: string, target: string): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  if (!(await linkNew(source, target))) await copyNew(source, target);
  // The file is where it belongs; a name that can't be removed stays beside it.
  await unlink(source).catch(() => undefined);
}

/** False where hard links don't work: other volumes, some file systems, missing rights. */
async function linkNew(source: string, target: string): Promise<boolean> {
  // A moved link might lead nowhere from its new place.
  if ((await lstat(source)).isSymbolicLink()) return false;
  try {
    await link(source, target);
    return true;
  } catch (error) {
    if (isTaken(error)) throw new Error('Destination already exists', { cause: error });
    return false;
  }
}

const isTaken = (error: unknown): boolean => error instanceof Error && 'code' in error && error.code === 'EEXIST';
