import type { WatchFolderConfig } from './watches';

export type ThemePreference = 'system' | 'light' | 'dark';

/** "hybrid": on this computer where a step can run here, otherwise in the cloud. */
export type ExecutionMode = 'cloud' | 'local' | 'hybrid';

/**
 * The page's view of the settings file. A save sends only the keys that changed, so that it can't undo what others
 * stored in the meantime.
 */
export interface AppSettings {
  /** The main process's own; ignored in a save. */
  readonly schemaVersion: number;
  readonly sourceFolder: string;
  readonly destFolder: string;
  readonly apiBaseUrl: string;
  readonly onboardingCompleted: boolean;
  /** Changed only through the watch requests. */
  readonly watchFolders: readonly WatchFolderConfig[];
  readonly backgroundMode: boolean;
  readonly notifyOnAutomaticRuns: boolean;
  readonly theme: ThemePreference;
  readonly executionMode: ExecutionMode;
}

/** Lists that each have one store in the page; the main process keeps them as they are. */
export interface StoredLists {
  readonly savedWorkflows: readonly object[];
  readonly runHistory: readonly object[];
  readonly assistantConversations: readonly object[];
}

export type SettingsKey = keyof AppSettings | keyof StoredLists | 'lastAppVersion';

export type SettingsChanges = Partial<Omit<AppSettings, 'schemaVersion' | 'watchFolders'> & StoredLists>;
