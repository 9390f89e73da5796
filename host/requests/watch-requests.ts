import { keepBaseline, readWatch, readWatches } from '../folder-watcher';
import type { FolderWatcherService, WatchFolderConfig } from '../folder-watcher';
import { logger } from '../logger';
import type { RequestRegistry } from '../request-registry';
import type { SettingsStore } from '../settings-store';
import { isRecord } from '../shapes';

export type WatchSaveOutcome = 'started' | 'paused' | 'failed' | 'not-requested';

export function registerWatchHandlers(
  registry: RequestRegistry,
  settings: Pick<SettingsStore, 'get' | 'set'>,
  watcher: FolderWatcherService,
  guard: { allows(path: unknown): boolean },
  windows: { readonly pagesLost: number },
): void {
  const stored = (): unknown[] => {
    const records = settings.get('watchFolders');
    return Array.isArray(records) ? records : [];
  };
  const hasId = (id: unknown) => (record: unknown) => isRecord(record) && record['id'] === id;

  registry.handle('watch:statuses', () => watcher.getStatuses());

  registry.handle('watch:save', async (argument): Promise<WatchSaveOutcome> => {
    const watch = readWatch(argument);
    if (!isRecord(argument) || !watch || !mayWatch(watch, readWatches(stored()), guard)) {
      logger.warn('Watch refused: its folders were not chosen by the person');
      return 'failed';
    }
    const records = stored();
    const index = records.findIndex(hasId(watch.id));
    const before = records[index];
    const record = keepBaseline(argument, isRecord(before) ? before : {});
    await settings.set('watchFolders', index < 0 ? [...records, record] : records.with(index, record));

    // Started anew even when it runs, so that changed folders take effect.
    watcher.stop(watch.id);
    if (!watch.enabled) return 'not-requested';
    if (await watcher.start(watch.id)) return 'started';
    return watcher.isPaused() ? 'paused' : 'failed';
  });

  registry.handle('watch:remove', async (id) => {
    if (typeof id === 'string') watcher.stop(id);
    await settings.set(
      'watchFolders',
      stored().filter((record) => !hasId(id)(record)),
    );
  });

  registry.handle('watch:set-enabled', async (argument) => {
    const { id, enabled } = isRecord(argument) ? argument : {};
    if (typeof id !== 'string' || typeof enabled !== 'boolean' || !stored().some(hasId(id))) return;
    await settings.set(
      'watchFolders',
      stored().map((record) => (isRecord(record) && hasId(id)(record) ? { ...record, enabled } : record)),
    );
    if (enabled) await watcher.start(id);
    else watcher.stop(id);
  });

  registry.handle('watch:catch-up', () => {
    const lostBefore = windows.pagesLost;
    return watcher.collectMissedFiles(() => windows.pagesLost === lostBefore);
  });
  registry.handle('watch:is-paused', () => watcher.isPaused());
  registry.handle('watch:resume-all', () => watcher.resumeAll());
}

/** A watch opens no folder to the page: its folders are allowed already, or belong to a stored watch. */
function mayWatch(
  { watchPath, destPath }: WatchFolderConfig,
  stored: readonly WatchFolderConfig[],
  guard: { allows(path: unknown): boolean },
): boolean {
  const known = new Set(stored.flatMap((watch) => [watch.watchPath, watch.destPath]));
  return [watchPath, destPath].every((folder) => !folder || known.has(folder) || guard.allows(folder));
}
