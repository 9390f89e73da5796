import { closeSync, copyFileSync, existsSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { copyFile, open, rename, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { errorCode } from './error-message';

export interface AtomicWriteOptions {
  /**
   * What the file's `.bak` holds afterwards: the content from before this write (true, the default), what it held
   * already (false), or the new content too, for when the old one must not survive ('new').
   */
  backup?: boolean | 'new';
}

type FileData = string | Uint8Array;
type Rename = (from: string, to: string) => void;
type RenameAsync = (from: string, to: string) => Promise<void> | void;

/** What virus scanners and search indexers cause by holding a file open for a moment. */
const RETRYABLE_RENAME_CODES: ReadonlySet<unknown> = new Set(['EPERM', 'EBUSY', 'EACCES']);
const RENAME_MAX_ATTEMPTS = 3;
const RENAME_BACKOFF_MS = 50;

/** The asynchronous writes to one path that have not settled; they run one after another. */
interface WriteQueue {
  tail: Promise<void>;
  /** Set once newer content was written past them: none of them may touch the file any more. */
  overtaken: boolean;
}

const writeQueues = new Map<string, WriteQueue>();

/** Replaces the whole file, or leaves it as it was and throws. */
export function writeFileAtomic(path: string, data: FileData, options: AtomicWriteOptions = {}): void {
  replaceSync(path, `${path}.tmp`, data, options);
}

/** Like `writeFileAtomic`; writes to one path land in call order, and a failed one does not hold up the next. */
export function writeFileAtomicAsync(path: string, data: FileData, options: AtomicWriteOptions = {}): Promise<void> {
  const queue = writeQueues.get(path) ?? { tail: Promise.resolve(), overtaken: false };
  const written = queue.tail.then(() => replace(path, data, options, queue));
  queue.tail = written.catch(() => undefined);
  keepWhilePending(path, queue);
  return written;
}

/**
 * Writes at once what is newer than every asynchronous write to this path that has not landed yet. Those end as
 * written, without touching the file.
 */
export function overtakeWritesSync(path: string, data: FileData, options: AtomicWriteOptions = {}): void {
  replaceSync(path, `${path}.last.tmp`, data, options, () => {
    // An older write's rename may be running on another thread; without its source it can't land after this one.
    removeSync(`${path}.tmp`);
  });
  const queue = writeQueues.get(path);
  if (!queue) return;
  queue.overtaken = true;
  keepWhilePending(path, { tail: queue.tail, overtaken: false });
}

function keepWhilePending(path: string, queue: WriteQueue): void {
  const { tail } = queue;
  writeQueues.set(path, queue);
  void tail.then(() => {
    if (queue.tail === tail && writeQueues.get(path) === queue) writeQueues.delete(path);
  });
}

export function renameWithRetry(
  from: string,
  to: string,
  renameFile: Rename = renameSync,
  pause: (ms: number) => void = blockThread,
): void {
  for (let attempt = 1; ; attempt++) {
    try {
      renameFile(from, to);
      return;
    } catch (error) {
      if (!isWorthRetrying(error, attempt)) throw error;
      pause(RENAME_BACKOFF_MS);
    }
  }
}

export async function renameWithRetryAsync(
  from: string,
  to: string,
  renameFile: RenameAsync = rename,
  pause: (ms: number) => Promise<unknown> = wait,
): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    try {
      await renameFile(from, to);
      return;
    } catch (error) {
      if (!isWorthRetrying(error, attempt)) throw error;
      await pause(RENAME_BACKOFF_MS);
    }
  }
}

const isWorthRetrying = (error: unknown, attempt: number): boolean =>
  attempt < RENAME_MAX_ATTEMPTS && RETRYABLE_RENAME_CODES.has(errorCode(error));

function blockThread(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
}

function replaceSync(
  path: string,
  temporary: string,
  data: FileData,
  { backup = true }: AtomicWriteOptions,
  beforeLanding: () => void = () => undefined,
): void {
  try {
    removeSync(temporary);
    const file = openSync(temporary, 'w');
    try {
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    if (backup === 'new') {
      replaceSync(`${path}.bak`, `${temporary}.bak`, data, { backup: false });
    } else if (backup && existsSync(path)) {
      copyFileSync(path, `${path}.bak`);
    }
    beforeLanding();
    renameWithRetry(temporary, path);
  } catch (error) {
    removeSync(temporary);
    throw error;
  }
}

async function replace(
  path: string,
  data: FileData,
  { backup = true }: AtomicWriteOptions,
  queue: WriteQueue,
): Promise<void> {
  const overtaken = (): boolean => queue.overtaken;
  if (overtaken()) return;
  const temporary = `${path}.tmp`;
  try {
    // One left by a crash may be read-only, which opening it for writing would refuse.
    await remove(temporary);
    const file = await open(temporary, 'w');
    try {
      await file.writeFile(data);
      await file.sync();
    } finally {
      await file.close();
    }
    if (backup === 'new') await replace(`${path}.bak`, data, { backup: false }, queue);
    else if (backup && !overtaken()) await copyToBackup(path);
    if (!overtaken()) await renameWithRetryAsync(temporary, path);
  } catch (error) {
    await remove(temporary);
    if (!overtaken()) throw error;
  }
  if (overtaken()) await remove(temporary);
}

async function copyToBackup(path: string): Promise<void> {
  await copyFile(path, `${path}.bak`).catch((error: unknown) => {
    if (errorCode(error) !== 'ENOENT') throw error; // the first write of this file
  });
}

/** What can't be removed shows itself in the next step, or is left for the next write. */
const remove = (path: string): Promise<void> => rm(path, { force: true }).catch(() => undefined);

function removeSync(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // As above.
  }
}
