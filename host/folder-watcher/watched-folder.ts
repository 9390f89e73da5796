import { watch } from 'node:fs';
import { basename, join } from 'node:path';
import type { WatchFolderConfig, WatchTriggeredEvent } from '@orvend/bridge-contract';
import { errorCode } from '../tools/error-message';
import { isSameFolder } from '../files/folder-checks';
import type { Looks } from '../folder-looks';
import { isHiddenFileName, isSupportedFileName } from '../folder-looks';
import { logger } from '../tools/logger';
import { redact, redactedMessage } from '../secrets/redact';
import { EndlessFiles } from './endless-files';
import type { SeenFiles } from './seen-files';
import { NewFiles, sortBySettling } from './settled-files';

interface Subscription {
  on(event: 'error', hear: (error: Error) => void): unknown;
  close(): void;
}

/** Other programs may have used up the notices that the system gives a person: then `tend` alone finds the changes. */
function subscribe(folder: string, hear: (event: string, name: string | null) => void): Subscription {
  try {
    return watch(folder, { persistent: false }, hear);
  } catch (error) {
    if (errorCode(error) !== 'ENOSPC' && errorCode(error) !== 'EMFILE') throw error;
    logger.warn('No notices of changes are left for a watched folder', { error: redactedMessage(error) });
    return { on: () => undefined, close: () => undefined };
  }
}

export type AboutFiles = Pick<WatchTriggeredEvent, 'areMissed' | 'mayHaveRun'>;

export interface WatchedFolderTools {
  looks: Looks;
  /** The time between two looks at a new file; when the file is the same at both, it is complete. */
  settleMs: number;
  /** Lets the page use the folders of the watch. */
  openToRuns(watch: WatchFolderConfig): Promise<void>;
  /** Answers whether a page has received the new files. */
  offer(watch: WatchFolderConfig, files: string[], about?: AboutFiles): Promise<boolean>;
  /** Lets the watch that has replaced this one look again, since this one has released files that no page received. */
  lookAgain(id: string): void;
}

/**
 * One watched folder, until its watch ends; after that it does nothing more. A folder that can't be reached is tried
 * again with each `tend`.
 */
export class WatchedFolder {
  #subscription: Subscription | null = null;
  #quietPeriod: NodeJS.Timeout | undefined;
  #opening: Promise<boolean> = Promise.resolve(false);
  #tending = false;
  #ended = false;
  #outOfReach = false;
  /** The identity of the folder when it was last there, to notice another one in its place, or it in another. */
  #identity: string | null = null;
  /** When the folder's entries had last changed at that listing; 0 makes the next `tend` look again. */
  #changedMs = 0;
  readonly #endless: EndlessFiles;
  readonly #newFiles = new NewFiles();

  constructor(
    private readonly watch: WatchFolderConfig,
    private readonly seen: SeenFiles,
    private readonly tools: WatchedFolderTools,
  ) {
    this.#endless = new EndlessFiles(watch.debounceMs);
  }

  get isActive(): boolean {
    return this.#subscription !== null;
  }

  /** Whether the last look at the folder failed. */
  get isOutOfReach(): boolean {
    return this.#outOfReach;
  }

  get identity(): string | null {
    return this.#identity;
  }

  hasEnded(): boolean {
    return this.#ended;
  }

  /** Answers whether the folder is watched. */
  start(): Promise<boolean> {
    this.#opening = this.#open().catch((error: unknown) => {
      // Said aloud once, since each `tend` tries again.
      const level = this.#outOfReach ? 'debug' : 'error';
      logger[level]('Failed to start watch folder', this.#data({ error: redactedMessage(error) }));
      this.#outOfReach = true;
      return false;
    });
    return this.#opening;
  }

  /** Whether the last attempt to watch the folder succeeded. */
  get opening(): Promise<boolean> {
    return this.#opening;
  }

  end(): void {
    this.#ended = true;
    if (!this.isActive) return;
    this.#unsubscribe();
    logger.info('Watch folder stopped', this.#data());
  }

  /** Looks for new files after the quiet period, as if the folder had just changed. */
  nudge(): void {
    if (!this.#subscription) return;
    clearTimeout(this.#quietPeriod);
    this.#quietPeriod = setTimeout(() => void this.#check(), this.watch.debounceMs).unref();
  }

  /** Called at regular intervals; checks whether the folder is still the same and was changed unnoticed. */
  async tend(): Promise<void> {
    // The last check may still be waiting for a slow drive.
    if (this.#tending) return;
    this.#tending = true;
    try {
      await this.#opening;
      if (!this.hasEnded()) await this.#lookAfter();
    } finally {
      this.#tending = false;
    }
  }

  /** Needed since notices can fail: network drives send none, and a replaced folder sends its notices to nobody. */
  async #lookAfter(): Promise<void> {
    const found = await this.tools.looks.entry(this.watch.watchPath).catch(() => null);
    if (this.hasEnded()) return;
    if (this.#subscription && found?.identity === this.#identity) {
      if (found.changedMs !== this.#changedMs) this.nudge();
      return;
    }
    if (this.#subscription) logger.warn('Watched folder is gone or was replaced', this.#data());
    this.#unsubscribe();
    await this.start();
  }

  async #open(): Promise<boolean> {
    const { watchPath, destPath } = this.watch;
    const isSame = await isSameFolder(this.tools.looks, watchPath, destPath);
    if (this.hasEnded()) return false;
    if (isSame) {
      logger.warn('Watch folder refused: output folder equals the watched folder', this.#data());
      this.#ended = true;
      return false;
    }
    const files = await this.#list();
    if (this.hasEnded()) return false;
    // `watch` blocks this process until the drive answers, so it is called right after the drive has answered.
    this.#subscription = subscribe(watchPath, (event, name) => {
      if (this.#matters(event, name)) this.nudge();
    });
    this.#outOfReach = false;
    this.#subscription.on('error', (error) => {
      logger.warn('Folder watcher error', this.#data({ error: redactedMessage(error) }));
      this.#unsubscribe();
    });
    this.seen.begin(files);
    await this.seen.noteMissed(files);
    if (this.hasEnded()) return false;
    // Files may have arrived between the listing and the call of `watch`, or while the folder wasn't watched.
    this.nudge();
    logger.info('Watch folder started', this.#data({ path: redact(watchPath), knownFiles: files.length }));
    await this.tools.openToRuns(this.watch);
    return this.isActive;
  }

  /** Whether a change may be a new document. Others, such as a growing log file, must not restart the quiet period. */
  #matters(event: string, name: string | null): boolean {
    // Not every system names what has changed.
    if (name === null) return true;
    if (isHiddenFileName(name) || !isSupportedFileName(name)) return false;
    if (event !== 'rename' && this.seen.baseline?.has(join(this.watch.watchPath, name))) return false;
    this.#endless.hear(name);
    return !this.#endless.has(name);
  }

  async #list(): Promise<string[]> {
    const { looks } = this.tools;
    const state = await looks.entry(this.watch.watchPath);
    const files = await looks.documents(this.watch.watchPath);
    this.#identity = state?.identity ?? this.#identity;
    this.#changedMs = state?.changedMs ?? 0;
    return files;
  }

  async #check(): Promise<void> {
    const { id, watchPath, destPath } = this.watch;
    const { looks, settleMs, openToRuns, offer, lookAgain } = this.tools;
    const isSame = await isSameFolder(looks, watchPath, destPath);
    if (this.hasEnded()) return;
    if (isSame) {
      logger.warn('Watch trigger suppressed: output folder equals the watched folder', this.#data());
      return;
    }
    let claimed: string[] = [];
    try {
      const { fresh, gone } = await this.seen.findNew(() => this.#list(), false);
      claimed = fresh;
      this.#endless.forgetOthers();
      this.#newFiles.forgetOthers(fresh);
      const ending = fresh.filter((file) => !this.#endless.has(basename(file)));
      const changedMs = this.#changedMs;
      const ageOf = (name: string, state: string): number => this.#newFiles.ageOf(name, state, changedMs);
      const { settled: complete, growing } = await sortBySettling(looks, watchPath, ending, settleMs, ageOf);
      // Somebody may have run them by hand meanwhile.
      const settled = this.seen.unseen(complete);
      if (settled.length > 0 && !this.hasEnded()) await openToRuns(this.watch);
      const taken: string[] = [];
      // Apart from each other: the page may ask whether to run what was missed, and the others don't wait for that.
      for (const areMissed of [true, false]) {
        const files = settled.filter((file) => this.seen.wasMissed(file) === areMissed);
        if (files.length === 0 || this.hasEnded()) continue;
        const mayHaveRun = areMissed && this.seen.inDoubt;
        if (await offer(this.watch, files, { areMissed, mayHaveRun })) taken.push(...files);
      }
      this.seen.update(taken, gone);
      if (growing.length > 0) this.nudge();
      // Makes the next `tend` look again, since no page received all of the new files.
      else if (fresh.length > taken.length) this.#changedMs = 0;
    } catch (error) {
      logger.warn('Watched folder could not be listed', this.#data({ error: redactedMessage(error) }));
      this.#changedMs = 0;
    }
    this.seen.release(claimed);
    if (this.hasEnded() && claimed.length > 0) lookAgain(id);
  }

  #unsubscribe(): void {
    clearTimeout(this.#quietPeriod);
    this.#subscription?.close();
    this.#subscription = null;
  }

  #data(more: object = {}): object {
    return { configId: this.watch.id, ...more };
  }
}
