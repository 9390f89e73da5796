import { traitsOf } from '../settings-store';

/** Of a changed setting only its name is reported, and only of those that a person chooses. */
export const reportableSettingKeys = (keys: readonly string[]): string[] =>
  keys.filter((key) => traitsOf(key)?.reported);
