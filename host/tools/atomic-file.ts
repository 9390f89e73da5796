import {
  closeSync,
  copyFileSync,
  existsSync,
  fstatSync,
  fsyncSync,
  linkSync,
  openSync,
  renameSync,
  rmSync,
  writevSync,
} from 'node:fs';
import type { Stats } from 'node:fs';
import { copyFile, link, open, rename, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { oneAfterAnother } from '@orvend/platform-tools';
import { errorCode } from './error-message';
import { markOf } from './is-copy';

export interface AtomicWriteOptions {
  /**
   * What the file's `.bak` holds afterwards: the content from before this write (true, the default), what it held
   * already (false), or the new content too, for when the old one must not survive ('new').
   */
  backup?: boolean | 'new';
  /** Called right after the file is replaced; nothing else of this process runs in between. */
  afterLanding?: () => void;
}

/** Parts are written one by one, since joining a long text would block this process. */
type FileParts = readonly Uint8Array[];
/** A function gets what marks the new file, so that it can stand in it. */
type FileData = string | Uint8Array | FileParts | ((mark: number) => FileParts);
type Rename = (from: string, to: string) => void;
type RenameAsync = (from: string, to: string) => Promise<void> | void;

/** Errors of a rename while a virus scanner or search indexer holds the file open for a moment. */
const RETRYABLE_RENAME_CODES: ReadonlySet<unknown> = new Set(['EPERM', 'EBUSY', 'EACCES']);
const RENAME_MAX_ATTEMPTS = 3;
const RENAME_BACKOFF_MS = 50;

/** Added to the names of the file and of its backup until both are complete. */
const TEMPORARY = '.tmp';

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
  replaceSync(path, TEMPORARY, data, options);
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
    await queue.inTurn(() => (write.overtaken ? undefined : replace(path, data, options, write)));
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
  replaceSync(path, `.last${TEMPORARY}`, data, options);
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

function replaceSync(path: string, suffix: string, data: FileData, options: AtomicWriteOptions): void {
  const { backup = true } = options;
  const temporary = path + suffix;
  const formerContent = `${path}.bak${suffix}`;
  try {
    removeSync(temporary);
    removeSync(formerContent);
    const file = openSync(temporary, 'w');
    try {
      let rest = partsOf(data, fstatSync(file));
      do rest = restOf(rest, writevSync(file, rest));
      while (rest.length > 0);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    if (backup === 'new') {
      replaceSync(`${path}.bak`, suffix, data, { backup: false });
    } else if (backup && existsSync(path)) {
      try {
        linkSync(path, formerContent);
      } catch {
        copyFileSync(path, formerContent);
      }
    }
    land(path, suffix, options);
  } finally {
    removeSync(temporary);
    removeSync(formerContent);
  }
}

async function replace(
  path: string,
  data: FileData,
  options: AtomicWriteOptions,
  write: Readonly<PendingWrite>,
): Promise<void> {
  const { backup = true } = options;
  const temporary = path + TEMPORARY;
  const formerContent = `${path}.bak${TEMPORARY}`;
  try {
    // A temporary file left by a crash may be read-only, and then couldn't be opened for writing.
    await remove(temporary);
    await remove(formerContent);
    const file = await open(temporary, 'w');
    try {
      let rest = partsOf(data, await file.stat());
      do rest = restOf(rest, (await file.writev(rest)).bytesWritten);
      while (rest.length > 0);
      await file.sync();
    } finally {
      await file.close();
    }
    if (backup === 'new') await replace(`${path}.bak`, data, { backup: false }, write);
    else if (backup) await keepContent(path, formerContent);
    if (!write.overtaken) land(path, TEMPORARY, options);
  } catch (error) {
    if (!write.overtaken) throw error;
  } finally {
    await remove(temporary);
    await remove(formerContent);
  }
}

/**
 * The old file itself becomes the backup, since a copy would double what each save writes. Where a disk has no such
 * links, it is copied.
 */
async function keepContent(path: string, formerContent: string): Promise<void> {
  try {
    await link(path, formerContent).catch(() => copyFile(path, formerContent));
  } catch (error) {
    if (errorCode(error) !== 'ENOENT') throw error; // there is nothing to back up yet
  }
}

/** Gives complete files their names. It is synchronous, so that no other write to the path can come in between. */
function land(path: string, suffix: string, { afterLanding }: AtomicWriteOptions): void {
  const formerContent = `${path}.bak${suffix}`;
  if (existsSync(formerContent)) renameWithRetry(formerContent, `${path}.bak`);
  renameWithRetry(path + suffix, path);
  afterLanding?.();
}

function partsOf(data: FileData, file: Stats): FileParts {
  if (typeof data === 'function') return data(markOf(file));
  if (typeof data === 'string') return [Buffer.from(data)];
  return data instanceof Uint8Array ? [data] : data;
}

/** A nearly full disk takes only part of the data; the error comes with the next attempt to write the rest. */
function restOf(parts: FileParts, written: number): FileParts {
  let left = written;
  return parts.flatMap((part) => {
    const done = Math.min(left, part.length);
    left -= done;
    return done < part.length ? [part.subarray(done)] : [];
  });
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
