import { logger } from '../logger';
import type { RequestRegistry } from '../request-registry';
import { confineSettingsFolders } from '../settings-folders';
import { SETTINGS_KEYS } from '../settings-store';
import type { SettingsKey, SettingsStore } from '../settings-store';
import { isRecord } from '../shapes';

export function registerSettingsHandlers(
  registry: RequestRegistry,
  settings: Pick<SettingsStore, 'loadWarning' | 'passwordsReady' | 'get' | 'getAll' | 'setAll'>,
  api: { invalidateToken(): void },
  guard: { allows(path: unknown): boolean },
): void {
  registry.handle('settings:get', async (key) => {
    if (key === undefined || key === null || key === '') {
      await settings.passwordsReady();
      return settings.getAll();
    }
    if (key === 'loadWarning') return settings.loadWarning;
    if (!isSettingsKey(key)) {
      logger.warn('settings:get rejected unknown key');
      return undefined;
    }
    if (key === 'savedWorkflows') await settings.passwordsReady();
    return settings.get(key);
  });

  registry.handle('settings:set', async (values) => {
    if (!isRecord(values)) throw new Error('Invalid settings');
    await settings.setAll(confineSettingsFolders(values, settings, guard));
    // The address that tokens go to may have changed.
    api.invalidateToken();
  });
}

const isSettingsKey = (key: unknown): key is SettingsKey => SETTINGS_KEYS.some((known) => known === key);
