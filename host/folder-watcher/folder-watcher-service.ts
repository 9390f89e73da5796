import type {
  FoldersOfWatch,
  WatchCatchupItem,
  WatchFolderConfig,
  WatchFolderStatus,
  WatchSaveOutcome,
} from '@orvend/bridge-contract';
import type { AppWindow } from '@orvend/platform-desktop';
import { AnalyticsEventName, analytics } from '../analytics';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { logger } from '../tools/logger';
import type { PathGuard } from '../files/path-guard';
import { push, pushTo } from '../window/push';
import { redactedMessage } from '../secrets/redact';
import { wayBack } from './circles';
import { EndedWatches } from './ended-watches';
import { offerLeftFiles } from './left-files';
import { PATIENCE_MS, findMissedFiles } from './missed-files';
import { seenUnderNewName } from './renamed-folder';
import type { SeenFiles } from './seen-files';
import { sortBySettling } from './settled-files';
import { WatchList } from './watch-list';
import type { WatchSettings } from './watch-list';
import { toEvent } from './watch-records';
import { WatchedFolder } from './watched-folder';
import type { AboutFiles, WatchedFolderTools } from './watched-folder';

export interface WatcherTimes {
  /** The time between two looks at a new file; when the file is the same at both, it is complete. */
  settleMs: number;
  /** How often folders are checked that couldn't be watched or may have changed without a notice. */
  tendMs: number;
  /** The longest time that an answer needs to reach the page. */
  answerMs: number;
}

const TIMES: WatcherTimes = { settleMs: 500, tendMs: 30_000, answerMs: 300 };

/**
 * Tells the page about files that arrive in watched folders. A file counts as seen only after the page has received it,
 * and a folder that can't be listed leaves the known files as they are.
 */
export class FolderWatcherService {
  readonly #list: WatchList;
  /** Every started watch, also one whose folder is out of reach. */
  readonly #watched = new Map<string, WatchedFolder>();
  readonly #ended: EndedWatches;
  readonly #tools: WatchedFolderTools;
  /** The last save of each watch. A slow drive can delay a save, which must not undo a later change. */
  readonly #lastSaves = new Map<string, { enabled: boolean }>();
  readonly #pauseListeners = new Set<() => void>();
  #paused = false;
  /** The watches whose folders were out of reach when the page was told last. */
  #lost = '';
  #tending: NodeJS.Timeout | null = null;

  constructor(
    settings: WatchSettings,
    private readonly windows: { getMainWindow(): AppWindow | null },
    private readonly guard: Pick<PathGuard, 'allows' | 'knows' | 'reopenDir'>,
    private readonly looks: Looks,
    private readonly times: WatcherTimes = TIMES,
  ) {
    this.#list = new WatchList(settings);
    this.#ended = new EndedWatches(looks);
    this.#tools = {
      looks,
      settleMs: times.settleMs,
      openToRuns: (watch) => this.#openToRuns(watch),
      offer: (...offered) => this.#offer(...offered),
      lookAgain: (id) => this.#watched.get(id)?.nudge(),
    };
  }

  /**
   * Called at launch: files that are already in the folders are left to `collectMissedFiles`. They may have run if the
   * settings may be outdated.
   */
  startAll(mayBeOutdated = false): void {
    for (const watch of this.#list.all()) if (watch.enabled) this.#list.seenBy(watch).expectMissed(mayBeOutdated);
    this.#startEnabled();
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

  /** Called when the machine wakes up, since changes may have gone unnoticed. */
  rescanAll(): void {
    for (const watched of this.#watched.values()) watched.nudge();
  }

  /** Through which workflows a workflow's results would come back to its own folder; null when they wouldn't. */
  async wayBack(folders: FoldersOfWatch): Promise<string[] | null> {
    return (await this.#mayWatch(folders)) ? wayBack(folders, this.#list.all(), this.looks) : null;
  }

  /** Stops a running watch and starts it again, so that changed folders take effect. */
  async save(watch: WatchFolderConfig): Promise<WatchSaveOutcome> {
    const save = { enabled: watch.enabled };
    this.#lastSaves.set(watch.id, save);
    if (!(await this.#mayWatch(watch))) {
      logger.warn('Watch refused: its folders were not chosen by the person');
      return 'failed';
    }
    const seen = await this.#seenBefore(watch);
    if (this.#lastSaves.get(watch.id) !== save) return 'not-requested';
    this.#ended.forget(watch.id);
    const { enabled } = save;
    const earlier = this.#list.find(watch.id);
    const seenEarlier = earlier && this.#list.seenBy(earlier);
    const saved = this.#list.save({ ...watch, enabled }, seen);
    this.stop(watch.id);
    if (enabled && earlier?.enabled && seenEarlier && seenEarlier !== this.#list.seenBy(watch)) {
      void offerLeftFiles(earlier, seenEarlier, this.#tools);
    }
    const started = enabled ? this.start(watch.id) : null;
    await saved;
    if (!started) return 'not-requested';
    if (await started) return 'started';
    return this.#paused ? 'paused' : 'failed';
  }

  async #seenBefore(watch: WatchFolderConfig): Promise<string[] | null> {
    const { id, watchPath } = watch;
    const earlier = this.#list.find(id);
    if (!earlier) return this.#ended.seenAgain(watch);
    if (earlier.watchPath === watchPath) return null;
    const identity = this.#watched.get(id)?.identity ?? null;
    return seenUnderNewName(identity, this.#list.seenBy(earlier), watchPath, this.looks);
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
    const watch = this.#list.find(id);
    if (watch?.enabled) this.#ended.add(watch, this.#list.seenBy(watch), this.#list.all());
    this.stop(id);
    await this.#list.remove(id);
  }

  /** Answers whether the watch runs. When its folder can't be reached, it is tried again until the watch is stopped. */
  start(id: string): Promise<boolean> {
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
    return watched.start().finally(() => this.#tellReach());
  }

  stop(id: string): void {
    this.#watched.get(id)?.end();
    this.#watched.delete(id);
    this.#tellReach();
  }

  stopAll(): void {
    for (const id of [...this.#watched.keys()]) this.stop(id);
  }

  isActive(id: string): boolean {
    return this.#watched.get(id)?.isActive ?? false;
  }

  getStatuses(): WatchFolderStatus[] {
    const isOutOfReach = (id: string): boolean => this.#watched.get(id)?.isOutOfReach ?? false;
    return this.#list.all().map(({ id }) => ({ id, active: this.isActive(id), outOfReach: isOutOfReach(id) }));
  }

  /**
   * The files that arrived in watched folders and were never given to a page; each file is answered once. `isHeard`
   * says, a moment after the answer, whether the page that asked is still there.
   */
  async collectMissedFiles(isHeard: () => boolean = () => true): Promise<WatchCatchupItem[]> {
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
    // Files count as seen only after the answer has reached the page, so a crash before that loses none.
    setTimeout(() => {
      const heard = isHeard();
      for (const { watch, seen, files } of missed) {
        if (heard) seen.update(files);
        seen.release(files);
        if (!heard) this.#watched.get(watch.id)?.nudge();
      }
    }, this.times.answerMs).unref();
    return missed.map(({ watch, seen, files }) => ({ ...toEvent(watch, files), mayHaveRun: seen.inDoubt }));
  }

  /** Files that a run has aren't offered again, even if the page was lost before it could answer for them. */
  take(id: string, files: readonly string[]): void {
    const watch = this.#list.find(id);
    if (!watch) {
      this.#ended.take(id, files);
      return;
    }
    const seen = this.#list.seenBy(watch);
    this.#giveBackUnfinished(watch, seen, seen.take(files)).catch((error: unknown) => {
      logger.warn('Files of a run could not be looked at', { configId: id, error: redactedMessage(error) });
    });
  }

  /** Of a file that is still being written, a run that somebody has started by hand gets a part at most. */
  async #giveBackUnfinished({ id, watchPath }: WatchFolderConfig, seen: SeenFiles, taken: string[]): Promise<void> {
    const { growing } = await sortBySettling(this.looks, watchPath, taken, this.times.settleMs);
    if (growing.length === 0) return;
    seen.update([], new Set(growing));
    this.#watched.get(id)?.nudge();
  }

  async #findMissed(watch: WatchFolderConfig, seen: SeenFiles): Promise<string[]> {
    const files = watch.enabled ? await findMissedFiles(watch, seen, this.looks, this.times.settleMs) : [];
    // The page asks only once, so from here on the watch itself offers what is missing in this answer.
    seen.endCatchup();
    this.#watched.get(watch.id)?.nudge();
    if (files.length > 0) await this.#openToRuns(watch);
    return files;
  }

  #tendAll(): void {
    for (const watched of this.#watched.values()) void watched.tend().then(() => this.#tellReach());
    if (this.#paused) for (const watch of this.#list.all()) if (watch.enabled) void this.#takeBaseline(watch);
  }

  /** Notes the files in a chosen folder while watching is paused, so that later ones count as new. */
  async #takeBaseline(watch: WatchFolderConfig): Promise<void> {
    const seen = this.#list.seenBy(watch);
    if (seen.wasListed) return;
    try {
      seen.begin(await this.looks.documents(watch.watchPath));
    } catch (error) {
      const data = { configId: watch.id, error: redactedMessage(error) };
      logger.debug('The folder of a paused watch is out of reach', data);
    }
  }

  #startEnabled(): void {
    for (const { id, enabled } of this.#list.all()) if (enabled) void this.start(id);
  }

  /** A watch opens no folder to the page: its folders are allowed already, or belong to a stored watch. */
  async #mayWatch({ watchPath, destPath }: FoldersOfWatch): Promise<boolean> {
    const known = new Set(['', ...this.#list.all().flatMap((watch) => [watch.watchPath, watch.destPath])]);
    for (const folder of [watchPath, destPath]) {
      // `knows` is asked first, since it answers without the drive, which may be silent.
      if (!known.has(folder) && !this.guard.knows(folder) && !(await this.guard.allows(folder))) return false;
    }
    return true;
  }

  /** Opens the folders of a watch again, since the settings that once opened them may have changed. */
  async #openToRuns({ watchPath, destPath }: WatchFolderConfig): Promise<void> {
    const closed = [watchPath, destPath].filter((folder) => folder !== '' && !this.guard.knows(folder));
    // A folder on a silent drive is left closed, since no run could use it.
    await Promise.allSettled(closed.map((folder) => inTime(this.guard.reopenDir(folder), PATIENCE_MS)));
  }

  async #offer(watch: WatchFolderConfig, files: string[], about: AboutFiles = {}): Promise<boolean> {
    const data = { configId: watch.id, fileCount: files.length };
    const window = this.windows.getMainWindow();
    const taken =
      window !== null &&
      !window.destroyed &&
      // A page that was closed before it answered has not received the files.
      (await push(window, 'watch:triggered', { ...toEvent(watch, files), ...about }).catch(() => false));
    if (!taken) {
      logger.debug('No page took the new files of a watched folder', data);
      return false;
    }
    logger.info('Watch folder triggered', data);
    void analytics().track(AnalyticsEventName.WatchTriggered, { file_count: files.length });
    return true;
  }

  #tellReach(): void {
    const lost = [...this.#watched].flatMap(([id, { isOutOfReach }]) => (isOutOfReach ? id : [])).join();
    if (lost === this.#lost) return;
    this.#lost = lost;
    pushTo(this.windows.getMainWindow(), 'watch:statuses-changed', this.getStatuses());
  }

  #tellPause(): void {
    pushTo(this.windows.getMainWindow(), 'watch:pause-changed', this.#paused);
    for (const listener of this.#pauseListeners) listener();
  }
}
