export { SETTINGS_KEYS } from './schema';
export type { AppSettings, SettingsKey } from './schema';
export { SettingsStore } from './settings-store';
export type { SettingsLoadOutcome } from './load';
