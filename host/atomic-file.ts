import {
  closeSync,
  copyFileSync,
  existsSync,
  fsyncSync,
  linkSync,
  openSync,
  renameSync,
  rmSync,
  writevSync,
} from 'node:fs';
import { copyFile, link, open, rename, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { oneAfterAnother } from '@orvend/platform-tools';
import { errorCode } from './error-message';

export interface AtomicWriteOptions {
  /**
   * What the file's `.bak` holds afterwards: the content from before this write (true, the default), what it held
   * already (false), or the new content too, for when the old one must not survive ('new').
   */
  backup?: boolean | 'new';
}

/** Parts are written one by one, since joining a long text would block this process. */
type FileData = string | Uint8Array | readonly Uint8Array[];
type Rename = (from: string, to: string) => void;
type RenameAsync = (from: string, to: string) => Promise<void> | void;

/** Errors of a rename while a virus scanner or search indexer holds the file open for a moment. */
const RETRYABLE_RENAME_CODES: ReadonlySet<unknown> = new Set(['EPERM', 'EBUSY', 'EACCES']);
const RENAME_MAX_ATTEMPTS = 3;
const RENAME_BACKOFF_MS = 50;

interface PendingWrite {
  /** True once newer content was written in its place: then this write may not touch the file. */
  overtaken: boolean;
}

/** The asynchronous writes to one path that have not settled. */
interface WriteQueue {
  inTurn: ReturnType<typeof oneAfterAnother>;
  pending: Set<PendingWrite>;
}

const writeQueues = new Map<string, WriteQueue>();

/** Replaces the whole file, or leaves it as it was and throws. */
export function writeFileAtomic(path: string, data: FileData, options: AtomicWriteOptions = {}): void {
  replaceSync(path, `${path}.tmp`, data, options);
}

/** Like `writeFileAtomic`; writes to one path land in call order, and a failed one does not hold up the next. */
export async function writeFileAtomicAsync(
  path: string,
  data: FileData,
  options: AtomicWriteOptions = {},
): Promise<void> {
  const queue = writeQueues.get(path) ?? { inTurn: oneAfterAnother(), pending: new Set() };
  writeQueues.set(path, queue);
  const write = { overtaken: false };
  queue.pending.add(write);
  try {
    await queue.inTurn(() => replace(path, data, options, write));
  } finally {
    queue.pending.delete(write);
    if (queue.pending.size === 0) writeQueues.delete(path);
  }
}

/**
 * Writes at once, ahead of all asynchronous writes to this path that are still waiting or under way. Those hold older
 * content, so they end without an error and without touching the file.
 */
export function overtakeWritesSync(path: string, data: FileData, options: AtomicWriteOptions = {}): void {
  replaceSync(path, `${path}.last.tmp`, data, options, () => {
    // The rename of an older write may be running on another thread; without its source file it fails.
    removeSync(`${path}.tmp`);
    removeSync(`${path}.bak.tmp`);
  });
  for (const write of writeQueues.get(path)?.pending ?? []) write.overtaken = true;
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
      let rest = partsOf(data);
      do rest = restOf(rest, writevSync(file, rest));
      while (rest.length > 0);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    if (backup === 'new') {
      replaceSync(`${path}.bak`, `${temporary}.bak`, data, { backup: false });
    } else if (backup && existsSync(path)) {
      removeSync(`${temporary}.bak`);
      try {
        linkSync(path, `${temporary}.bak`);
      } catch {
        copyFileSync(path, `${temporary}.bak`);
      }
      renameWithRetry(`${temporary}.bak`, `${path}.bak`);
      removeSync(`${temporary}.bak`);
    }
    beforeLanding();
    renameWithRetry(temporary, path);
  } catch (error) {
    removeSync(temporary);
    removeSync(`${temporary}.bak`);
    throw error;
  }
}

async function replace(
  path: string,
  data: FileData,
  { backup = true }: AtomicWriteOptions,
  write: Readonly<PendingWrite>,
): Promise<void> {
  // A function, since the value can change at every `await`.
  const overtaken = (): boolean => write.overtaken;
  if (overtaken()) return;
  const temporary = `${path}.tmp`;
  try {
    // A temporary file left by a crash may be read-only, and then couldn't be opened for writing.
    await remove(temporary);
    const file = await open(temporary, 'w');
    try {
      let rest = partsOf(data);
      do rest = restOf(rest, (await file.writev(rest)).bytesWritten);
      while (rest.length > 0);
      await file.sync();
    } finally {
      await file.close();
    }
    if (backup === 'new') await replace(`${path}.bak`, data, { backup: false }, write);
    else if (backup) await backUp(path, overtaken);
    if (!overtaken()) await renameWithRetryAsync(temporary, path);
  } catch (error) {
    await remove(temporary);
    if (!overtaken()) throw error;
  }
  if (overtaken()) await remove(temporary);
}

const partsOf = (data: FileData): readonly Uint8Array[] =>
  typeof data === 'string' ? [Buffer.from(data)] : data instanceof Uint8Array ? [data] : data;

/** A nearly full disk takes only part of the data; the error comes with the next attempt to write the rest. */
function restOf(parts: readonly Uint8Array[], written: number): readonly Uint8Array[] {
  let left = written;
  return parts.flatMap((part) => {
    const done = Math.min(left, part.length);
    left -= done;
    return done < part.length ? [part.subarray(done)] : [];
  });
}

async function backUp(path: string, overtaken: () => boolean): Promise<void> {
  if (overtaken()) return;
  // The old file itself becomes the backup, since a copy would double what each save writes. Where a disk has no such
  // links, it is copied under another name first, so that a killed process doesn't leave half a backup.
  const copy = `${path}.bak.tmp`;
  await remove(copy);
  try {
    await link(path, copy).catch(() => copyFile(path, copy));
    if (!overtaken()) await renameWithRetryAsync(copy, `${path}.bak`);
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error; // there is nothing to back up yet
  } finally {
    // Also after the renaming, which does nothing if the file is the backup already: a write was cut off after that.
    await remove(copy);
  }
}

/** A failure can be ignored: it shows in the next step, or the next write removes the file. */
const remove = (path: string): Promise<void> => rm(path, { force: true }).catch(() => undefined);

function removeSync(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Ignored for the same reason as in `remove`.
  }
}
