import fs, { closeSync, constants, openSync, readlinkSync } from 'node:fs';
import { lstat, mkdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, parse, resolve } from 'node:path';
import { promisify } from 'node:util';
import { RequestError, errorCode } from '../tools/error-message';
import { inTime, isNear, onDisk } from '../folder-looks';
import type { PathGuard } from './path-guard';

/**
 * A file or folder that is held open. Its path leads to it alone, whoever renames it meanwhile or puts a link in its
 * place. A system without such paths gives the one that was found right after the opening.
 */
export interface Held {
  readonly path: string;
  /** At once, as there is nothing left to write. */
  close(): void;
}

export interface HeldFile extends Held {
  readonly size: number;
  /** The system's number for the open file. */
  readonly fd: number;
  /** Whether somebody has written into it since. */
  hasChanged(): Promise<boolean>;
}

export type Paths = Pick<PathGuard, 'allows' | 'covers'>;

interface FileTerms {
  /** Folders that are open for this one file. */
  readonly alsoIn?: readonly string[];
  readonly refusal?: () => RequestError;
}

// A document needs several of these, so they are the system's numbers, without the library's objects around them.
const fstat = promisify(fs.fstat);
const openLater = promisify(fs.open);
/** At once among temporary files, whose disk always answers. */
const open = async (path: string, flags: number): Promise<number> =>
  isNear(path) ? openSync(path, flags) : openLater(await onDisk(path), flags);
const IS_LINUX = process.platform === 'linux';
const { O_RDONLY, O_DIRECTORY, O_NOFOLLOW, O_NONBLOCK } = constants;
/** Opens a folder as the start of paths only, which takes no right to list it. Missing among the constants. */
const O_PATH = 0o10000000;

export const notAllowed = (): RequestError => new RequestError('EACCES', 'EACCES: Path not allowed');

/**
 * Opens a file for reading and judges the one that was opened: between a look at a path and its opening, somebody else
 * could put a link there. `allows` comes first all the same, since a drive that doesn't answer must not be opened.
 */
export async function holdFile(
  paths: Paths,
  path: string,
  { alsoIn = [], refusal = notAllowed }: FileTerms = {},
): Promise<HeldFile> {
  const linkedElsewhere = (): RequestError => new RequestError('linked-elsewhere', refusal().message);
  if (!(await paths.allows(path, ...alsoIn))) {
    throw (await isLinkInOpenFolder(paths, path)) ? linkedElsewhere() : refusal();
  }
  // A pipe would otherwise hold the opening until somebody writes into it.
  const fd = await open(path, O_RDONLY | O_NONBLOCK);
  try {
    const real = await realPathOf(fd, path);
    if (real === null || !(await paths.covers(real, ...alsoIn))) throw linkedElsewhere();
    const found = await fstat(fd);
    if (!found.isFile()) throw new RequestError('ENOENT', 'ENOENT: This is no file');
    const hasChanged = async (): Promise<boolean> => {
      const { size, mtimeMs } = await fstat(fd);
      return size !== found.size || mtimeMs !== found.mtimeMs;
    };
    return { path: pathTo(fd, real), size: found.size, fd, hasChanged, close: () => closeQuietly(fd) };
  } catch (error) {
    closeSync(fd);
    throw error;
  }
}

/** Like `holdFile`, until `use` has ended. */
export async function withFile<T>(
  paths: Paths,
  path: string,
  use: (file: HeldFile) => Promise<T>,
  terms?: FileTerms,
): Promise<T> {
  const held = await holdFile(paths, path, terms);
  try {
    return await use(held);
  } finally {
    held.close();
  }
}

/**
 * For making, moving and removing an entry that `paths` has allowed: its folder is held meanwhile. Missing folders are
 * made, but only inside of `within`.
 */
export async function withEntry<T>(
  paths: Paths,
  path: string,
  use: (entry: string) => Promise<T>,
  within?: string,
): Promise<T> {
  const whole = resolve(path);
  const folder = await holdFolder(paths, dirname(whole), { name: basename(whole), within });
  try {
    return await use(join(folder.path, basename(whole)));
  } finally {
    folder.close();
  }
}

interface FolderTerms {
  /** The only entry that the folder may be used for. */
  readonly name?: string;
  readonly within?: string | undefined;
}

export async function holdFolder(
  paths: Paths,
  folder: string,
  { name = '', within = parse(folder).root }: FolderTerms = {},
): Promise<Held> {
  const mayMake = (path: string): boolean => path.startsWith(join(within, '/'));
  if (!IS_LINUX) {
    if (mayMake(folder)) await mkdir(folder, { recursive: true });
    const real = await realpath(folder);
    if (!(await paths.covers(join(real, name)))) throw notAllowed();
    return { path: real, close: () => undefined };
  }
  const fd = await openFolder(paths, folder, mayMake);
  try {
    const real = await realPathOf(fd, folder);
    if (real === null || !(await paths.covers(join(real, name)))) throw notAllowed();
    return { path: pathTo(fd, real), close: () => closeQuietly(fd) };
  } catch (error) {
    closeSync(fd);
    throw error;
  }
}

async function openFolder(paths: Paths, folder: string, mayMake: (path: string) => boolean): Promise<number> {
  try {
    return await open(folder, O_PATH | O_DIRECTORY);
  } catch (error) {
    if (errorCode(error) !== 'ENOENT' || !mayMake(folder)) throw error;
  }
  const parent = await openFolder(paths, dirname(folder), mayMake);
  try {
    const real = await realPathOf(parent, dirname(folder));
    const isMeant = real === dirname(folder) || (real !== null && (await paths.covers(join(real, basename(folder)))));
    if (!isMeant) throw notAllowed();
    const made = join(pathTo(parent, real), basename(folder));
    await mkdir(made).catch((error: unknown) => {
      if (errorCode(error) !== 'EEXIST') throw error;
    });
    return await open(made, O_PATH | O_DIRECTORY | O_NOFOLLOW);
  } finally {
    closeSync(parent);
  }
}

function closeQuietly(fd: number): void {
  try {
    closeSync(fd);
  } catch {
    // Its drive may be gone by now, which changes nothing about what was read.
  }
}

const pathTo = (fd: number, real: string): string => (IS_LINUX ? `/proc/self/fd/${fd}` : real);

/** Which file was opened, as the system says; null when the path leads to another one by now. */
async function realPathOf(fd: number, path: string): Promise<string | null> {
  if (IS_LINUX) return readlinkSync(`/proc/self/fd/${fd}`);
  const real = await realpath(path);
  const [opened, found] = await Promise.all([fstat(fd), stat(real)]);
  return opened.ino === found.ino && opened.dev === found.dev ? real : null;
}

/** Whether a refused path is a link among documents: that is nobody's fault, and has a reason of its own. */
async function isLinkInOpenFolder(paths: Paths, path: string): Promise<boolean> {
  if (!path || !(await paths.allows(dirname(path)))) return false;
  return inTime(lstat(path)).then(
    (found) => found.isSymbolicLink(),
    () => false,
  );
}
