import type { WatchCatchupItem, WatchFolderConfig, WatchFolderStatus, WatchSaveOutcome } from '@orvend/bridge-contract';
import type { AppWindow } from '@orvend/platform-desktop';
import { AnalyticsEventName, analytics } from '../analytics';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { logger } from '../logger';
import type { PathGuard } from '../path-guard';
import { push, pushTo } from '../push';
import { redactedMessage } from '../redact';
import { PATIENCE_MS, findMissedFiles } from './missed-files';
import type { SeenFiles } from './seen-files';
import { WatchList } from './watch-list';
import type { WatchSettings } from './watch-list';
import { toEvent } from './watch-records';
import { WatchedFolder } from './watched-folder';
import type { WatchedFolderTools } from './watched-folder';

export interface WatcherTimes {
  /** Between two looks at a new file, after the folder has been quiet. */
  settleMs: number;
  /** How often a folder is looked for that could not be watched, or that may have changed without a notice. */
  tendMs: number;
  /** What an answer needs at most to reach the page. */
  answerMs: number;
}

const TIMES: WatcherTimes = { settleMs: 500, tendMs: 30_000, answerMs: 300 };

/**
 * Tells the page of files that arrive in watched folders. One rule holds for all of it: a file counts as seen only
 * after the page got it, and only a folder that could be listed changes anything.
 */
export class FolderWatcherService {
  readonly #list: WatchList;
  /** Every started watch, also one whose folder is out of reach. */
  readonly #watched = new Map<string, WatchedFolder>();
  readonly #tools: WatchedFolderTools;
  /** The last save of each watch: a slow drive holds one up, and what was asked for after it must stand. */
  readonly #lastSaves = new Map<string, { enabled: boolean }>();
  readonly #pauseListeners = new Set<() => void>();
  #paused = false;
  /** From then on, files that a start finds are offered by the watch itself. */
  #catchupAsked = false;
  #tending: NodeJS.Timeout | null = null;

  constructor(
    settings: WatchSettings,
    private readonly windows: { getMainWindow(): AppWindow | null },
    private readonly guard: Pick<PathGuard, 'allows' | 'knows' | 'grantDir'>,
    private readonly looks: Looks,
    private readonly times: WatcherTimes = TIMES,
  ) {
    this.#list = new WatchList(settings);
    this.#tools = {
      looks,
      settleMs: times.settleMs,
      openToRuns: (watch) => this.#openToRuns(watch),
      offer: (watch, files) => this.#offer(watch, files),
      lookAgain: (id) => this.#watched.get(id)?.nudge(),
    };
  }

  /** For the launch: what is already in the folders is left to the catch-up. */
  startAll(): void {
    this.#startEnabled(() => !this.#catchupAsked);
  }

  isPaused(): boolean {
    return this.#paused;
  }

  /** Called after every pause and resume, wherever it came from. */
  onPauseChanged(listener: () => void): void {
    this.#pauseListeners.add(listener);
  }

  pauseAll(): void {
    this.#paused = true;
    this.stopAll();
    logger.info('Folder watching paused (tray)');
    this.#tellPause();
  }

  resumeAll(): void {
    this.#paused = false;
    this.#startEnabled();
    logger.info('Folder watching resumed (tray)');
    this.#tellPause();
  }

  /** Changes may have gone unnoticed, as while the machine was asleep. */
  rescanAll(): void {
    for (const watched of this.#watched.values()) watched.nudge();
  }

  /** Begins anew even when the watch runs, so that changed folders take effect. */
  async save(watch: WatchFolderConfig): Promise<WatchSaveOutcome> {
    const save = { enabled: watch.enabled };
    this.#lastSaves.set(watch.id, save);
    if (!(await this.#mayWatch(watch))) {
      logger.warn('Watch refused: its folders were not chosen by the person');
      return 'failed';
    }
    if (this.#lastSaves.get(watch.id) !== save) return 'not-requested';
    const { enabled } = save;
    const saved = this.#list.save({ ...watch, enabled });
    this.stop(watch.id);
    const started = enabled ? this.start(watch.id) : null;
    await saved;
    if (!started) return 'not-requested';
    if (await started) return 'started';
    return this.#paused ? 'paused' : 'failed';
  }

  async setEnabled(id: string, enabled: boolean): Promise<void> {
    const save = this.#lastSaves.get(id);
    if (save) save.enabled = enabled;
    if (!this.#list.find(id)) return;
    await this.#list.setEnabled(id, enabled);
    if (enabled) await this.start(id);
    else this.stop(id);
  }

  async remove(id: string): Promise<void> {
    this.#lastSaves.delete(id);
    this.stop(id);
    await this.#list.remove(id);
  }

  /** Answers whether the watch runs. One whose folder can't be reached is tried again until it is stopped. */
  start(id: string, leavesToCatchup = (): boolean => false): Promise<boolean> {
    const running = this.#watched.get(id);
    if (running && !running.hasEnded()) return running.opening;
    const watch = this.#list.find(id);
    if (!watch) return Promise.resolve(false);
    if (!this.#tending) this.#tending = setInterval(() => this.#tendAll(), this.times.tendMs).unref();
    if (this.#paused) {
      void this.#takeBaseline(watch);
      return Promise.resolve(false);
    }
    const watched = new WatchedFolder(watch, this.#list.seenBy(watch), this.#tools);
    this.#watched.set(id, watched);
    return watched.start(leavesToCatchup);
  }

  stop(id: string): void {
    this.#watched.get(id)?.end();
    this.#watched.delete(id);
  }

  stopAll(): void {
    for (const id of [...this.#watched.keys()]) this.stop(id);
  }

  isActive(id: string): boolean {
    return this.#watched.get(id)?.isActive ?? false;
  }

  getStatuses(): WatchFolderStatus[] {
    return this.#list.all().map(({ id }) => ({ id, active: this.isActive(id) }));
  }

  /**
   * What arrived in the watched folders and was never given to a page; each file is answered once. Asked again after
   * the answer, `isHeard` says whether the page that wanted it was still there.
   */
  async collectMissedFiles(isHeard: () => boolean = () => true): Promise<WatchCatchupItem[]> {
    this.#catchupAsked = true;
    const looked = await Promise.all(
      this.#list.all().map(async (watch) => {
        const seen = this.#list.seenBy(watch);
        return { watch, seen, files: await this.#findMissed(watch, seen) };
      }),
    );
    const missed = looked.filter(({ files }) => files.length > 0);
    if (missed.length > 0) {
      const files = missed.reduce((sum, item) => sum + item.files.length, 0);
      logger.info('Watch catch-up found missed files', { configs: missed.length, files });
    }
    // Once the whole answer has reached the page; a crash before that costs no file.
    setTimeout(() => {
      const heard = isHeard();
      for (const { watch, seen, files } of missed) {
        if (heard) seen.update(files);
        seen.release(files);
        if (!heard) this.#watched.get(watch.id)?.nudge();
      }
    }, this.times.answerMs).unref();
    return missed.map(({ watch, files }) => toEvent(watch, files));
  }

  async #findMissed(watch: WatchFolderConfig, seen: SeenFiles): Promise<string[]> {
    const { files, unfinished } = watch.enabled
      ? await findMissedFiles(watch, seen, this.looks, this.times.settleMs)
      : { files: [], unfinished: false };
    // The page asks once: what it isn't told of now, the watch offers when it runs and reaches its folder.
    seen.endCatchup();
    if (unfinished) this.#watched.get(watch.id)?.nudge();
    if (files.length > 0) await this.#openToRuns(watch);
    return files;
  }

  #tendAll(): void {
    for (const watched of this.#watched.values()) void watched.tend();
    if (this.#paused) for (const watch of this.#list.all()) if (watch.enabled) void this.#takeBaseline(watch);
  }

  /** What arrives after the person has chosen a folder is new, also when watching is paused until later. */
  async #takeBaseline(watch: WatchFolderConfig): Promise<void> {
    const seen = this.#list.seenBy(watch);
    if (seen.wasListed) return;
    try {
      await seen.begin(() => this.looks.documents(watch.watchPath));
    } catch (error) {
      const data = { configId: watch.id, error: redactedMessage(error) };
      logger.debug('The folder of a paused watch is out of reach', data);
    }
  }

  #startEnabled(leavesToCatchup?: () => boolean): void {
    for (const { id, enabled } of this.#list.all()) if (enabled) void this.start(id, leavesToCatchup);
  }

  /** A watch opens no folder to the page: its folders are allowed already, or belong to a stored watch. */
  async #mayWatch({ watchPath, destPath }: WatchFolderConfig): Promise<boolean> {
    const known = new Set(['', ...this.#list.all().flatMap((watch) => [watch.watchPath, watch.destPath])]);
    for (const folder of [watchPath, destPath]) {
      // One that was picked may lie on a drive that has fallen silent since.
      if (!known.has(folder) && !this.guard.knows(folder) && !(await this.guard.allows(folder))) return false;
    }
    return true;
  }

  /** The settings that opened the folders of a watch once may name others by now. */
  async #openToRuns({ watchPath, destPath }: WatchFolderConfig): Promise<void> {
    const closed = [watchPath, destPath].filter((folder) => folder !== '' && !this.guard.knows(folder));
    // One that is silent is of no use to a run, and holds up nobody.
    await Promise.allSettled(closed.map((folder) => inTime(this.guard.grantDir(folder), PATIENCE_MS)));
  }

  async #offer(watch: WatchFolderConfig, files: string[]): Promise<boolean> {
    const data = { configId: watch.id, fileCount: files.length };
    const window = this.windows.getMainWindow();
    const taken =
      window !== null &&
      !window.destroyed &&
      // A page that ended before it answered has lost the trigger.
      (await push(window, 'watch:triggered', toEvent(watch, files)).catch(() => false));
    if (!taken) {
      logger.debug('No page took the new files of a watched folder', data);
      return false;
    }
    logger.info('Watch folder triggered', data);
    void analytics().track(AnalyticsEventName.WatchTriggered, { file_count: files.length });
    return true;
  }

  #tellPause(): void {
    pushTo(this.windows.getMainWindow(), 'watch:pause-changed', this.#paused);
    for (const listener of this.#pauseListeners) listener();
  }
}
