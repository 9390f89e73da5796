import { traitsOf } from '../settings-store';

/** Events report only the names of changed settings, and only of settings that a person chooses. */
export const reportableSettingKeys = (keys: readonly string[]): string[] =>
  keys.filter((key) => traitsOf(key)?.reported);
