import * as z from 'zod';
import { logger } from '../tools/logger';
import type { PathGuard } from '../files/path-guard';
import type { RequestRegistry } from './request-registry';
import { savingForPage } from '../files/settings-folders';
import { SETTINGS_KEYS } from '../settings-store';
import type { SettingsStore, StoredSettings } from '../settings-store';
import { read } from './argument';

const settingsKey = z.enum(SETTINGS_KEYS);
const watch = z
  .looseObject({})
  .transform((one): object | null => ({ ...one, seenFiles: undefined }))
  .catch(null);
const watches = z.array(watch).catch([]);
/** The settings store checks keys and values. */
const changes = z.record(z.string(), z.unknown());

export function registerSettingsHandlers(
  registry: RequestRegistry,
  settings: Pick<
    SettingsStore,
    'loadWarning' | 'mayBeOutdated' | 'latePasswords' | 'chatsForPage' | 'lateChats' | 'get' | 'getAll' | 'setAll'
  >,
  api: { invalidateToken(): void },
  guard: Pick<PathGuard, 'allows' | 'knows'>,
): void {
  const save = savingForPage(settings, guard);
  registry.handle('settings:get', (argument) => {
    if (argument === undefined || argument === null || argument === '') return withoutLongLists(settings.getAll());
    if (argument === 'loadWarning') return settings.loadWarning;
    if (argument === 'mayBeOutdated') return settings.mayBeOutdated;
    if (argument === 'latePasswords') return settings.latePasswords();
    if (argument === 'assistantConversations') return settings.chatsForPage();
    if (argument === 'lateConversations') return settings.lateChats();
    const { data: key } = settingsKey.safeParse(argument);
    if (key) return settings.getAll()[key];
    logger.warn('settings:get rejected unknown key');
    return undefined;
  });

  registry.handle('settings:set', async (argument) => {
    const values = read(changes, argument, 'Invalid settings');
    const address = settings.get('apiBaseUrl');
    try {
      await save(values);
    } finally {
      // The access token belongs to the former address. The address may have changed even when saving has failed.
      if (settings.get('apiBaseUrl') !== address) api.invalidateToken();
    }
  });
}

/**
 * All settings but the long lists, which could make each start slow. The page asks for the lists separately, and
 * doesn't need the files that a watch has seen.
 */
function withoutLongLists(stored: StoredSettings): StoredSettings {
  const watchFolders = watches.parse(stored['watchFolders']);
  return {
    ...stored,
    watchFolders,
    savedWorkflows: undefined,
    runHistory: undefined,
    assistantConversations: undefined,
  };
}
