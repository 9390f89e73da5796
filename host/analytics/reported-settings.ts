import type { SettingsKey } from '../settings-store';

/** Preferences that a person chooses are reported, by name alone; what the application writes for itself is not. */
const IS_REPORTED: Readonly<Record<SettingsKey, boolean>> = {
  schemaVersion: false,
  lastAppVersion: false,
  apiBaseUrl: true,
  sourceFolder: true,
  destFolder: true,
  onboardingCompleted: true,
  assistantConversations: false,
  runHistory: false,
  savedWorkflows: false,
  watchFolders: true,
  backgroundMode: true,
  notifyOnAutomaticRuns: true,
  theme: true,
  executionMode: true,
};
const REPORTED_KEYS: ReadonlySet<string> = new Set(
  Object.entries(IS_REPORTED).flatMap(([key, reported]) => (reported ? [key] : [])),
);

export const reportableSettingKeys = (keys: readonly string[]): string[] =>
  keys.filter((key) => REPORTED_KEYS.has(key));
