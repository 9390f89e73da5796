import type { AppSettings, ExecutionMode } from '@orvend/bridge-contract';

export type { AppSettings, ExecutionMode, ThemePreference } from '@orvend/bridge-contract';

declare const __API_BASE_URL__: string;

/** Where documents are processed unless the settings say otherwise; the build writes it in. */
export const DEFAULT_API_BASE_URL: string = __API_BASE_URL__;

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
