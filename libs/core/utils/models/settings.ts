import type { WatchFolderConfig } from './watch-folder';

declare const __API_BASE_URL__: string;

/** Where documents are processed unless the settings say otherwise; the build writes it in. */
export const DEFAULT_API_BASE_URL: string = __API_BASE_URL__;

export type ThemePreference = 'system' | 'light' | 'dark';

/** "hybrid": on this computer where a step can run here, otherwise in the cloud. */
export type ExecutionMode = 'cloud' | 'local' | 'hybrid';

/**
 * The page's view of the settings file. A save sends only the keys that changed, so that it can't undo what others
 * stored in the meantime.
 */
export interface AppSettings {
  /** The host's; ignored in a save. */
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

/** The settings of a fresh install, which the host writes as well. */
export const DEFAULT_APP_SETTINGS: AppSettings = {
  schemaVersion: 12,
  sourceFolder: '',
  destFolder: '',
  apiBaseUrl: DEFAULT_API_BASE_URL,
  onboardingCompleted: false,
  watchFolders: [],
  backgroundMode: true,
  notifyOnAutomaticRuns: true,
  theme: 'system',
  executionMode: 'hybrid',
};

/** Reads a stored value; whatever is not a mode of its own is the default, "hybrid". */
export function normalizeExecutionMode(value: unknown): ExecutionMode {
  return value === 'local' || value === 'cloud' ? value : 'hybrid';
}
