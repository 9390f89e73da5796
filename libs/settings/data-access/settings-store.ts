import { computed, inject } from '@angular/core';
import { patchState, signalStore, withComputed, withMethods, withState } from '@ngrx/signals';
import { DEFAULT_APP_SETTINGS } from '@orvend/core-utils';
import type { AppSettings, ExecutionMode, ThemePreference, WatchFolderConfig } from '@orvend/core-utils';
import { readableError } from './error-text';
import { SettingsService, withoutLists } from './settings.service';
import type { PreferenceKey } from './settings.service';

interface SettingsState {
  readonly settings: AppSettings;
  readonly isLoading: boolean;
  /** While this is false, `onboardingCompleted` has no meaning. */
  readonly settingsLoaded: boolean;
  readonly isSaving: boolean;
  readonly saveError: string | null;
  /** The name of the last save error. It may be reported to analytics; the error's message may not. */
  readonly saveErrorName: string | null;
}

const INITIAL_STATE: SettingsState = {
  settings: DEFAULT_APP_SETTINGS,
  isLoading: false,
  settingsLoaded: false,
  isSaving: false,
  saveError: null,
  saveErrorName: null,
};

/** The page's mirror of the preferences. A setter changes memory only; `persistSettings` stores what it changed. */
export const SettingsStore = signalStore(
  { providedIn: 'root' },
  withState(INITIAL_STATE),
  withComputed(({ settings }) => ({
    /** "" when no address is configured. */
    apiBaseUrl: computed(() => settings().apiBaseUrl.trim()),
  })),
  withMethods((store, service = inject(SettingsService)) => {
    const change = (changes: Partial<AppSettings>) =>
      patchState(store, ({ settings }) => ({ settings: { ...settings, ...changes } }));

    /** Changes that a failed save has left in memory only. */
    const unsaved = new Set<PreferenceKey>();

    const loadSettings = (stored: AppSettings) =>
      patchState(store, { settings: withoutLists(stored), isLoading: false, settingsLoaded: true });

    return {
      setLoading: (isLoading: boolean) => patchState(store, { isLoading }),
      loadSettings,

      /** Reads the settings unless they are there. Never fails, but answers whether they are there now. */
      async ensureLoaded(): Promise<boolean> {
        if (!store.settingsLoaded()) {
          const stored = await service.load().catch(() => null);
          if (stored) loadSettings(stored);
        }
        return store.settingsLoaded();
      },

      setOnboardingCompleted: (onboardingCompleted: boolean) => change({ onboardingCompleted }),
      setBackgroundMode: (backgroundMode: boolean) => change({ backgroundMode }),
      setNotifyOnAutomaticRuns: (notifyOnAutomaticRuns: boolean) => change({ notifyOnAutomaticRuns }),
      setTheme: (theme: ThemePreference) => change({ theme }),
      setExecutionMode: (executionMode: ExecutionMode) => change({ executionMode }),
      setWatchFolders: (watchFolders: readonly WatchFolderConfig[]) => change({ watchFolders }),

      updateFolders({ sourceFolder, destFolder }: { sourceFolder?: string; destFolder?: string }): void {
        change({
          ...(sourceFolder !== undefined && { sourceFolder }),
          ...(destFolder !== undefined && { destFolder }),
        });
      },

      /**
       * Stores one preference, and those that couldn't be stored before. Never all: after a failed load the others are
       * defaults, which must not replace what is stored.
       */
      async persistSettings(key: PreferenceKey): Promise<boolean> {
        patchState(store, { isSaving: true, saveError: null, saveErrorName: null });
        const keys = [...unsaved.add(key)];
        unsaved.clear();
        try {
          await service.save(Object.fromEntries(keys.map((name) => [name, store.settings()[name]])));
          patchState(store, { isSaving: false });
          return true;
        } catch (error) {
          for (const name of keys) unsaved.add(name);
          patchState(store, {
            isSaving: false,
            saveError: `Settings could not be saved: ${readableError(error)}`,
            saveErrorName: error instanceof Error ? error.name : typeof error,
          });
          return false;
        }
      },

      clearSaveError: () => patchState(store, { saveError: null, saveErrorName: null }),
    };
  }),
);

export type SettingsStore = InstanceType<typeof SettingsStore>;
