import { randomUUID } from 'node:crypto';
import { constants, createReadStream, createWriteStream } from 'node:fs';
import { access, link, lstat, open, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { renameWithRetryAsync } from '../tools/atomic-file';
import { RequestError, errorCode } from '../tools/error-message';
import { looksFromHere } from '../folder-looks';
import { notAllowed, withEntry, withFile } from './held-files';
import type { HeldFile, Paths } from './held-files';

/** Four times the usual amount takes half the time. */
const AT_ONCE = { highWaterMark: 256 * 1024 };

/** Writes the whole file or nothing; an existing file is replaced only by the complete new one. */
export async function writeWhole(paths: Paths, path: string, data: string | Uint8Array): Promise<void> {
  // Writes to the file that a link leads to, even if it doesn't exist yet; the link itself stays.
  const { target } = await looksFromHere.place(resolve(path));
  if (!(await paths.covers(target))) throw notAllowed();
  await withEntry(paths, target, async (entry) => {
    const former = await lstat(entry).catch(() => null);
    // Checked here, since a rename would replace even a write-protected file.
    if (former) await access(entry, constants.W_OK);
    await finishFirst(entry, async (unfinished) => {
      const file = await open(unfinished, 'wx');
      try {
        await file.writeFile(data);
        // Not by its name, which somebody else may have given to a link meanwhile.
        if (former) await file.chmod(former.mode).catch(ignoreMissingRights);
      } finally {
        await file.close();
      }
      await renameWithRetryAsync(unfinished, entry);
      await refuseSwapped(entry, Buffer.byteLength(data));
    });
  });
}

/** Copies a file to a new name, which appears with the whole content only; fails when something has that name. */
export function copyNew(paths: Paths, { path }: HeldFile, target: string): Promise<void> {
  return withEntry(paths, target, (entry) => copyWhole(path, entry));
}

/**
 * Writes the copy as any new file: `copyFile` would give it the source's rights in place of those that its folder gives,
 * so that colleagues couldn't use it.
 */
async function copyWhole(
  source: string,
  target: string,
  { unfinished: name, beforeNaming }: MoveTerms = {},
): Promise<void> {
  const make = async (unfinished: string): Promise<void> => {
    const copy = createWriteStream(unfinished, { ...AT_ONCE, flags: 'wx' });
    await pipeline(createReadStream(source, AT_ONCE), copy);
    await beforeNaming?.(unfinished);
    await renameNew(unfinished, target);
    await refuseSwapped(target, copy.bytesWritten);
  };
  await finishFirst(target, make, name);
}

/** In a shared folder, somebody else may have put a link or another file in place of the one that was to get this name. */
async function refuseSwapped(path: string, size: number): Promise<void> {
  // Some network drives show a new file only a moment later, or as an empty one.
  const found = await lstat(path).catch(() => undefined);
  if (!found?.size || (found.isFile() && found.size === size)) return;
  throw new RequestError('not-written', 'Somebody else has put another file in its place');
}

/** Network drives that the file manager has opened, phones and some sticks refuse to set a file's rights. */
function ignoreMissingRights(error: unknown): void {
  if (!['ENOTSUP', 'ENOSYS', 'EPERM'].includes(errorCode(error) ?? '')) throw error;
}

export const nameForUnfinished = (): string => `.${randomUUID()}.tmp`;

/** Makes a file under a hidden name first, so that a crash or a full disk leaves no half document. */
async function finishFirst(
  target: string,
  make: (unfinished: string) => Promise<void>,
  name = nameForUnfinished(),
): Promise<void> {
  const unfinished = join(dirname(target), name);
  try {
    await make(unfinished);
  } catch (error) {
    await removeQuietly(unfinished);
    throw error;
  }
}

interface MoveTerms {
  /** Missing folders are made only inside of it. */
  readonly within?: string;
  /** Its name beside the target as long as it isn't whole there. */
  readonly unfinished?: string;
  /** Gets the path of the whole copy, which has its name for others only after that. */
  readonly beforeNaming?: (copy: string) => Promise<void>;
}

/** Moves a file that `paths` allows, like `renameWhole`. */
export function moveNew(paths: Paths, source: string, target: string, terms: MoveTerms = {}): Promise<void> {
  const copyTo = (to: string): Promise<void> => withFile(paths, source, ({ path }) => copyWhole(path, to, terms));
  // A linked file would keep the rights that it had among the temporary files.
  const move = (from: string, to: string): Promise<void> =>
    renameWhole(from, to, () => copyTo(to), terms.within === undefined);
  return withEntry(paths, source, (from) => withEntry(paths, target, (to) => move(from, to), terms.within));
}

/**
 * Gives a file a new name, on another drive as well, and never replaces another file; the source is removed only after
 * the target is complete.
 */
export async function renameWhole(
  source: string,
  target: string,
  copy = () => copyWhole(source, target),
  mayLink = true,
): Promise<void> {
  try {
    if (!mayLink || !(await linkNew(source, target))) await copy();
  } catch (error) {
    throw isTaken(error) ? destinationExists(error) : error;
  }
  // The move has succeeded even when the file can't be removed from its old place.
  await removeQuietly(source);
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

/** What these say of a name in a folder that has just taken the file under another one. */
const NAME_REFUSALS: readonly unknown[] = ['EINVAL', 'ENAMETOOLONG', 'ENOENT'];
const nameRefused = (cause: unknown): RequestError =>
  new RequestError('name-refused', 'The disk takes no file of this name', { cause });

/** Renames a file and never replaces another one. */
async function renameNew(file: string, target: string): Promise<void> {
  if (await linkNew(file, target)) return removeQuietly(file);
  // A rename would replace an existing file, so an empty file reserves the name first, and fails if the name is taken.
  await writeFile(target, '', { flag: 'wx' }).catch((error: unknown) => {
    throw NAME_REFUSALS.includes(errorCode(error)) ? nameRefused(error) : error;
  });
  try {
    await rename(file, target);
  } catch (error) {
    await removeQuietly(target);
    throw error;
  }
}

const removeQuietly = (file: string): Promise<void> => rm(file, { force: true }).catch(() => undefined);

const isTaken = (error: unknown): boolean => errorCode(error) === 'EEXIST';
