import { DEPLOYMENT } from '../deployment';
import { CURRENT_SETTINGS_SCHEMA_VERSION } from '../settings-migrations';

/** The file lists its keys in this order. */
export const SETTINGS_KEYS = [
  'schemaVersion',
  'lastAppVersion',
  'apiBaseUrl',
  'sourceFolder',
  'destFolder',
  'onboardingCompleted',
  'assistantConversations',
  'runHistory',
  'savedWorkflows',
  'watchFolders',
  'backgroundMode',
  'notifyOnAutomaticRuns',
  'theme',
  'executionMode',
] as const;

export type SettingsKey = (typeof SETTINGS_KEYS)[number];

/** The values as they stand in the file, keys of other versions included; nobody has checked them, so readers do. */
export type AppSettings = Record<SettingsKey, unknown> & Record<string, unknown>;

/** A content keeps what it holds, whatever that is; only missing keys take their default. */
export const overDefaults = (content: Readonly<Record<string, unknown>> = {}): AppSettings => ({
  schemaVersion: CURRENT_SETTINGS_SCHEMA_VERSION,
  lastAppVersion: '',
  apiBaseUrl: DEPLOYMENT.apiBaseUrl,
  sourceFolder: '',
  destFolder: '',
  onboardingCompleted: false,
  assistantConversations: [],
  runHistory: [],
  savedWorkflows: [],
  watchFolders: [],
  backgroundMode: true,
  notifyOnAutomaticRuns: true,
  theme: 'system',
  executionMode: 'hybrid',
  ...content,
});
