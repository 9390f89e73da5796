import { stat } from 'node:fs/promises';
import type { AppWindow } from '@orvend/platform-desktop';
import { AnalyticsEventName, analytics } from '../analytics';
import { isSameFolder } from '../folder-checks';
import { listDocuments } from '../folder-scan';
import { inSlices } from '../in-slices';
import { logger } from '../logger';
import { pushTo } from '../push';
import { redactedMessage } from '../redact';
import type { SettingsStore } from '../settings-store';
import { FolderSubscription } from './folder-subscription';
import { SeenFiles } from './seen-files';
import { sortBySettling } from './settled-files';
import { readWatches, toEvent } from './watch-records';
import type { WatchCatchupItem, WatchFolderConfig } from './watch-records';

export interface WatchStatus {
  id: string;
  active: boolean;
}

export interface WatcherTimes {
  /** Between two looks at a new file, after the folder has been quiet. */
  settleMs: number;
  /** How often a folder is looked for that could not be watched, or that may have changed without a notice. */
  tendMs: number;
  /** What an answer needs at most to reach the page. */
  answerMs: number;
}

const TIMES: WatcherTimes = { settleMs: 500, tendMs: 30_000, answerMs: 300 };

/** A started watch. It stays when its folder can't be watched, to be tried again, until it is stopped. */
interface ActiveWatcher {
  subscription: FolderSubscription | null;
  opening: Promise<boolean>;
  tending: boolean;
  /** Which folder stood at the path when it was last listed, and when its entries had changed last. */
  folder: FolderState;
}

interface FolderState {
  identity: string;
  /** 0 makes the next round look at the folder again. */
  changedMs: number;
}

/** What a listing says against the baseline. */
interface Look {
  /** Claimed for whoever looked. */
  fresh: string[];
  gone: ReadonlySet<string>;
}

const NOTHING_NEW: Look = { fresh: [], gone: new Set() };

/**
 * Tells the page of files that arrive in watched folders. One rule holds for all of it: a file counts as seen only
 * after the page got it, and only a folder that could be listed changes anything.
 */
export class FolderWatcherService {
  readonly #active = new Map<string, ActiveWatcher>();
  readonly #seen: SeenFiles;
  readonly #pauseListeners = new Set<() => void>();
  #paused = false;
  /** From then on, files that a start finds are offered by the watch itself. */
  #catchupAsked = false;
  #tending: NodeJS.Timeout | null = null;

  constructor(
    private readonly settings: Pick<SettingsStore, 'get' | 'set'>,
    private readonly windows: { getMainWindow(): AppWindow | null },
    private readonly guard: { allows(path: string): boolean; grantDir(path: string): void },
    private readonly times: WatcherTimes = TIMES,
  ) {
    this.#seen = new SeenFiles(settings);
  }

  /** For the launch: what is already in the folders is left to the catch-up. */
  startAll(): void {
    this.#startEnabled(true);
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
    this.#startEnabled(false);
    logger.info('Folder watching resumed (tray)');
    this.#tellPause();
  }

  /** Changes may have gone unnoticed, as while the machine was asleep. */
  rescanAll(): void {
    for (const { subscription } of this.#active.values()) subscription?.nudge();
  }

  /** Answers whether the watch runs. One whose folder can't be reached is tried again until it is stopped. */
  start(id: string): Promise<boolean> {
    return this.#start(id, false);
  }

  stop(id: string): void {
    const watch = this.#active.get(id);
    if (!watch) return;
    watch.subscription?.close();
    this.#active.delete(id);
    logger.info('Watch folder stopped', { configId: id });
  }

  stopAll(): void {
    for (const id of [...this.#active.keys()]) this.stop(id);
  }

  isActive(id: string): boolean {
    return Boolean(this.#active.get(id)?.subscription);
  }

  getStatuses(): WatchStatus[] {
    return this.#records().map(({ id }) => ({ id, active: this.isActive(id) }));
  }

  /**
   * What arrived in the watched folders and was never given to a page; each file is answered once. Asked again after
   * the answer, `isHeard` says whether the page that wanted it was still there.
   */
  async collectMissedFiles(isHeard: () => boolean = () => true): Promise<WatchCatchupItem[]> {
    this.#catchupAsked = true;
    const missed = await Promise.all(
      this.#records().map(async (record) => toEvent(record, await this.#findMissed(record))),
    );
    const items = missed.filter(({ files }) => files.length > 0);
    if (items.length > 0) {
      const files = items.reduce((sum, item) => sum + item.files.length, 0);
      logger.info('Watch catch-up found missed files', { configs: items.length, files });
    }
    // Once the whole answer has reached the page; a crash before that costs no file.
    setTimeout(() => this.#endCatchup(items, isHeard()), this.times.answerMs).unref();
    return items;
  }

  #records(): WatchFolderConfig[] {
    return readWatches(this.settings.get('watchFolders'));
  }

  #record(id: string): WatchFolderConfig | undefined {
    return this.#records().find((record) => record.id === id);
  }

  #startEnabled(atLaunch: boolean): void {
    for (const { id, enabled } of this.#records()) if (enabled) void this.#start(id, atLaunch);
  }

  #start(id: string, atLaunch: boolean): Promise<boolean> {
    const running = this.#active.get(id);
    if (running) return running.opening;
    const record = this.#record(id);
    if (this.#paused || !record) return Promise.resolve(false);
    if (hasSameFolders(record)) {
      logger.warn('Watch folder refused: output folder equals the watched folder', { configId: id });
      return Promise.resolve(false);
    }
    if (!this.#tending) this.#tending = setInterval(() => this.#tendAll(), this.times.tendMs).unref();
    const watch: ActiveWatcher = {
      subscription: null,
      opening: Promise.resolve(false),
      tending: false,
      folder: { identity: '', changedMs: 0 },
    };
    this.#active.set(id, watch);
    watch.opening = this.#open(record, watch, atLaunch).catch((error: unknown) => {
      logger.error('Failed to start watch folder', { configId: id, error: redactedMessage(error) });
      return false;
    });
    return watch.opening;
  }

  async #open(record: WatchFolderConfig, watch: ActiveWatcher, atLaunch = false): Promise<boolean> {
    const { id, watchPath } = record;
    const files = await this.#list(watchPath, watch);
    if (this.#active.get(id) !== watch) return false;

    if (!this.#seen.baseline(id)) this.#seen.update(id, files);
    else if (atLaunch && !this.#catchupAsked) this.#seen.leaveToCatchup(id, files);
    this.#openToRuns(record);
    watch.subscription = new FolderSubscription(
      watchPath,
      () => this.#record(id)?.debounceMs ?? record.debounceMs,
      () => void this.#checkForNewFiles(id),
      (error) => {
        logger.warn('Folder watcher error', { configId: id, error: redactedMessage(error) });
        this.#lose(watch);
      },
    );
    // Something may have arrived between the listing and the subscription, or while nobody watched.
    watch.subscription.nudge();
    logger.info('Watch folder started', { configId: id, path: watchPath, knownFiles: files.length });
    return true;
  }

  /** The page may use the stored folders of a watch; the settings that opened them once may name others by now. */
  #openToRuns({ watchPath, destPath }: WatchFolderConfig): void {
    for (const folder of [watchPath, destPath]) {
      if (folder && !this.guard.allows(folder)) this.guard.grantDir(folder);
    }
  }

  async #list(folder: string, watch: ActiveWatcher | null): Promise<string[]> {
    const state = await readFolderState(folder);
    const { supported } = await listDocuments(folder);
    if (watch) watch.folder = state;
    return [...supported];
  }

  #lose(watch: ActiveWatcher): void {
    watch.subscription?.close();
    watch.subscription = null;
  }

  #tendAll(): void {
    for (const [id, watch] of this.#active) {
      // A network drive may leave a question unanswered for minutes.
      if (watch.tending) continue;
      watch.tending = true;
      void this.#tend(id, watch).finally(() => {
        watch.tending = false;
      });
    }
  }

  /** Notices fail silently: network drives send none, and a folder that was replaced takes them along. */
  async #tend(id: string, watch: ActiveWatcher): Promise<void> {
    await watch.opening;
    const record = this.#record(id);
    if (!record || this.#active.get(id) !== watch) return;
    const state = await readFolderState(record.watchPath).catch(() => null);
    if (watch.subscription && state?.identity === watch.folder.identity) {
      if (state.changedMs !== watch.folder.changedMs) watch.subscription.nudge();
      return;
    }
    if (watch.subscription) logger.warn('Watched folder is gone or was replaced', { configId: id });
    this.#lose(watch);
    watch.opening = this.#open(record, watch).catch((error: unknown) => {
      logger.debug('Watched folder is still out of reach', { configId: id, error: redactedMessage(error) });
      return false;
    });
    await watch.opening;
  }

  async #checkForNewFiles(id: string): Promise<void> {
    const watch = this.#active.get(id);
    const record = this.#record(id);
    if (!watch || !record) return;
    if (hasSameFolders(record)) {
      logger.warn('Watch trigger suppressed: output folder equals the watched folder', { configId: id });
      return;
    }
    const found = await this.#look(record, watch);
    if (!found) {
      watch.folder.changedMs = 0;
      return;
    }
    const { fresh, gone } = found;
    if (fresh.length === 0) {
      this.#seen.update(id, [], gone);
      return;
    }

    const { settled, growing } = await sortBySettling(fresh, this.times.settleMs);
    // Stopped or pointed elsewhere meanwhile: whoever watches the folder next finds them again.
    const isCurrent = this.isActive(id) && this.#record(id)?.watchPath === record.watchPath;
    const taken = isCurrent && settled.length > 0 && (await this.#emitTriggered(record, settled));
    this.#seen.update(id, taken ? settled : [], gone);
    this.#seen.release(id, fresh);
    if (growing.length > 0 || !isCurrent) this.#active.get(id)?.subscription?.nudge();
    // In case that no page asks for a catch-up.
    else if (!taken) watch.folder.changedMs = 0;
  }

  /** Null when the folder can't be listed, which changes nothing. The catch-up looks without a watch. */
  async #look(record: WatchFolderConfig, watch: ActiveWatcher | null): Promise<Look | null> {
    const { id, watchPath } = record;
    // Read before the listing: what is added to it meanwhile may be missing there without being gone.
    const before = this.#seen.baseline(id);
    let files: string[];
    try {
      files = await this.#list(watchPath, watch);
    } catch (error) {
      logger.warn('Watched folder could not be listed', { configId: id, error: redactedMessage(error) });
      return null;
    }
    if (!before) {
      this.#seen.update(id, files);
      return NOTHING_NEW;
    }
    const fresh: string[] = [];
    const gone = new Set(before);
    for await (const some of inSlices(files)) {
      for (const file of some) gone.delete(file);
      fresh.push(...this.#seen.claimNew(id, some, watch === null));
    }
    return { fresh, gone };
  }

  async #emitTriggered(record: WatchFolderConfig, files: string[]): Promise<boolean> {
    const { id: configId } = record;
    this.#openToRuns(record);
    const window = this.windows.getMainWindow();
    const taken =
      window !== null &&
      !window.destroyed &&
      // A page that ended before it answered has lost the trigger.
      (await window.push('watch:triggered', toEvent(record, files)).catch(() => false));
    if (!taken) {
      logger.debug('No page took the new files of a watched folder', { configId, fileCount: files.length });
      return false;
    }
    logger.info('Watch folder triggered', { configId, fileCount: files.length });
    void analytics().track(AnalyticsEventName.WatchTriggered, { file_count: files.length });
    return true;
  }

  /** Claimed until the answer has reached the page. */
  async #findMissed(record: WatchFolderConfig): Promise<string[]> {
    const { id, debounceMs } = record;
    const found = record.enabled && !hasSameFolders(record) ? await this.#look(record, null) : null;
    // The page asks once: what it isn't told of now, the watch offers when it runs and reaches its folder.
    this.#seen.endCatchup(id);
    if (!found) {
      this.#active.get(id)?.subscription?.nudge();
      return [];
    }
    this.#seen.update(id, [], found.gone);
    if (found.fresh.length === 0) return [];
    // Nobody has watched whether the folder was quiet, so the files themselves are watched for as long.
    const { settled, growing, vanished } = await sortBySettling(found.fresh, debounceMs + this.times.settleMs);
    this.#seen.release(id, [...growing, ...vanished]);
    if (growing.length > 0) this.#active.get(id)?.subscription?.nudge();
    this.#openToRuns(record);
    return settled;
  }

  #endCatchup(items: readonly WatchCatchupItem[], heard: boolean): void {
    for (const { configId, files } of items) {
      if (heard) this.#seen.update(configId, files);
      this.#seen.release(configId, files);
      if (!heard) this.#active.get(configId)?.subscription?.nudge();
    }
  }

  #tellPause(): void {
    pushTo(this.windows.getMainWindow(), 'watch:pause-changed', this.#paused);
    for (const listener of this.#pauseListeners) listener();
  }
}

const hasSameFolders = ({ watchPath, destPath }: WatchFolderConfig): boolean => isSameFolder(watchPath, destPath);

async function readFolderState(folder: string): Promise<FolderState> {
  const { dev, ino, mtimeMs } = await stat(folder);
  return { identity: `${dev}:${ino}`, changedMs: mtimeMs };
}
