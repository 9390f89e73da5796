export { withoutSecrets } from './damaged-settings';
export { SETTINGS_KEYS, traitsOf } from './schema';
export type { StoredSettings } from './schema';
export { SettingsStore } from './settings-store';
export type { SettingsLoadOutcome } from './load';
