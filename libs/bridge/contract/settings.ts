import type { WatchFolderConfig } from './watches';

export type ThemePreference = 'system' | 'light' | 'dark';

/** "hybrid" runs each step on this computer if possible, and otherwise in the cloud. */
export type ExecutionMode = 'cloud' | 'local' | 'hybrid';

/**
 * The settings that the page reads. To store changes, only the changed keys are sent, so that changes from elsewhere
 * aren't overwritten.
 */
export interface AppSettings {
  /** Managed by the main process, and ignored when settings are saved. */
  readonly schemaVersion: number;
  readonly sourceFolder: string;
  readonly destFolder: string;
  readonly apiBaseUrl: string;
  readonly onboardingCompleted: boolean;
  /** Can only be changed with the "watch:…" requests. */
  readonly watchFolders: readonly WatchFolderConfig[];
  readonly backgroundMode: boolean;
  readonly notifyOnAutomaticRuns: boolean;
  readonly theme: ThemePreference;
  readonly executionMode: ExecutionMode;
}

/** Lists that belong to stores of the page. The main process stores them unchanged. */
export interface StoredLists {
  readonly savedWorkflows: readonly object[];
  readonly runHistory: readonly object[];
  readonly assistantConversations: readonly object[];
}

export type SettingsKey = keyof AppSettings | keyof StoredLists | 'lastAppVersion';

export type SettingsChanges = Partial<Omit<AppSettings, 'schemaVersion' | 'watchFolders'> & StoredLists>;
