/*
 * Connects the page's requests about watched folders to the folder watcher, which does the work
 * and holds the state. Arguments count as unknown: a schema, `readWatch` or a `typeof` check comes
 * first, and the watcher gets only what passes. What doesn't pass raises no error here; it is
 * answered with 'failed' or null, or dropped.
 */
import * as z from 'zod';
import { readWatch } from '../folder-watcher';
import type { FolderWatcherService } from '../folder-watcher';
import type { RequestRegistry } from './request-registry';
import type { SettingsStore } from '../settings-store';
import type { ArgumentOf, SchemaOf } from './argument';

const switched = z.object({
  id: z.string(),
  enabled: z.boolean(),
}) satisfies SchemaOf<ArgumentOf<'watch:set-enabled'>>;

const taken = z.object({
  id: z.string(),
  files: z.array(z.string()),
}) satisfies SchemaOf<ArgumentOf<'watch:take'>>;

/**
 * An empty path counts as malformed, so 'watch:way-back' answers null for it without asking the
 * watcher.
 */
const foldersOfWatch = z.object({
  id: z.string(),
  watchPath: z.string().min(1),
  destPath: z.string().min(1),
}) satisfies SchemaOf<ArgumentOf<'watch:way-back'>>;

export function registerWatchHandlers(
  registry: RequestRegistry,
  watcher: FolderWatcherService,
  windows: { readonly pagesLost: number },
  settings: Pick<SettingsStore, 'endOutdated'>,
): void {
  registry.handle('watch:statuses', () => watcher.getStatuses());

  registry.handle('watch:save', (argument) => {
    const watch = readWatch(argument);
    return watch ? watcher.save(watch) : 'failed';
  });

  registry.handle('watch:way-back', (argument) => {
    const { data: folders } = foldersOfWatch.safeParse(argument);
    return folders ? watcher.wayBack(folders) : null;
  });

  registry.handle('watch:remove', async (id) => {
    if (typeof id === 'string') await watcher.remove(id);
  });

  registry.handle('watch:set-enabled', async (argument) => {
    const { data: change } = switched.safeParse(argument);
    if (change) await watcher.setEnabled(change.id, change.enabled);
  });

  registry.handle('watch:catch-up', () => {
    // Read before the collecting starts, since the callback compares with it. With 2 lost pages
    // now and 3 once the callback runs, the page that asked may be gone: the callback answers
    // false, and `endOutdated` isn't called.
    const lostBefore = windows.pagesLost;
    return watcher.collectMissedFiles(() => {
      const isHeard = windows.pagesLost === lostBefore;
      // Where it can't be stored, the next start asks again.
      if (isHeard) settings.endOutdated().catch(() => undefined);
      return isHeard;
    });
  });
  registry.handle('watch:take', (argument) => {
    const { data: change } = taken.safeParse(argument);
    if (change) watcher.take(change.id, change.files);
  });
  registry.handle('watch:is-paused', () => watcher.isPaused());
  registry.handle('watch:resume-all', () => watcher.resumeAll());
}
