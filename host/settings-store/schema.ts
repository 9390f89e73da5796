import type { AppSettings, SettingsKey, StoredLists } from '@orvend/bridge-contract';
import * as z from 'zod';
import { DEFAULT_API_BASE_URL } from '../auth';
import { LOCAL_SERVICES } from '../tools/deployment';
import { CURRENT_SETTINGS_SCHEMA_VERSION } from './settings-migrations';

/** The values as they stand in the file, including keys of other versions; unchecked, since anybody may edit it. */
export type StoredSettings = Readonly<Record<string, unknown>>;

type Stored = AppSettings & StoredLists & { readonly lastAppVersion: string };
/** The settings' types in the main process. Entries of lists stay unknown here, since their readers check them. */
export type SettingValues = {
  readonly [Key in SettingsKey]: Stored[Key] extends readonly object[] ? unknown[] : Stored[Key];
};

/** More runs and conversations than these are forgotten, the oldest first; never a run that has documents left. */
export const MAX_RUN_HISTORY = 200;
export const MAX_ASSISTANT_CONVERSATIONS = 50;

interface Traits {
  /** Whether usage events may name the setting: only when a person chooses it and the application never sets it. */
  readonly reported: boolean;
  /** Whether only the main process may write the setting, not the page. */
  readonly own: boolean;
  /** How many entries the page may store; the first ones are the newest and stay. */
  readonly longest?: number;
  /** Whether an entry stays, however many there are. */
  readonly stays?: (entry: unknown) => boolean;
}

interface Setting<Value> extends Traits {
  readonly atFirst: Value;
  readonly reader: z.ZodType<Value>;
}

/** Defines a setting; a stored value that doesn't match `form` reads as `atFirst`. */
const setting = <Value>(form: z.ZodType<Value>, atFirst: Value, traits: Partial<Traits> = {}): Setting<Value> => ({
  atFirst,
  reader: form.catch(atFirst),
  reported: false,
  own: false,
  ...traits,
});
const list = z.array(z.unknown());

const some = z.array(z.unknown()).min(1);
const runWithDocumentsLeft = z.union([
  z.object({ attempt: z.object({ status: z.literal('running') }) }),
  z.object({ attempt: z.object({ waitingFiles: some }) }),
  z.object({ attempt: z.undefined().optional(), unfinishedFiles: z.object({ fileNames: some }) }),
]);

/** The settings, in the order in which the file lists them. */
export const SETTINGS: { readonly [Key in SettingsKey]: Setting<SettingValues[Key]> } = {
  schemaVersion: setting(z.number(), CURRENT_SETTINGS_SCHEMA_VERSION, { own: true }),
  lastAppVersion: setting(z.string(), '', { own: true }),
  // An invalid address reads as empty and not as the default, since the access token is sent to this address.
  apiBaseUrl: setting(z.string().catch(''), DEFAULT_API_BASE_URL, { reported: true }),
  sourceFolder: setting(z.string(), '', { reported: true }),
  destFolder: setting(z.string(), '', { reported: true }),
  onboardingCompleted: setting(z.boolean(), false, { reported: true }),
  assistantConversations: setting(list, [], { longest: MAX_ASSISTANT_CONVERSATIONS }),
  runHistory: setting(list, [], {
    longest: MAX_RUN_HISTORY,
    stays: (run) => runWithDocumentsLeft.safeParse(run).success,
  }),
  savedWorkflows: setting(list, []),
  watchFolders: setting(list, [], { reported: true }),
  backgroundMode: setting(z.boolean(), true, { reported: true }),
  notifyOnAutomaticRuns: setting(z.boolean(), true, { reported: true }),
  theme: setting(z.enum(['system', 'light', 'dark']), 'system', { reported: true }),
  executionMode: setting(z.enum(['cloud', 'local', 'hybrid']), 'hybrid', { reported: true }),
};

const traits = new Map<string, Traits>(Object.entries(SETTINGS));
export const SETTINGS_KEYS: readonly string[] = [...traits.keys()];
/** Undefined for a key of another version. */
export const traitsOf = (key: string): Traits | undefined => traits.get(key);

/** What may be stored of a value: a list that is too long loses its last entries, but none that stays. */
export function withinLimit(key: string, value: unknown): unknown {
  const { longest = Infinity, stays } = traitsOf(key) ?? {};
  return Array.isArray(value) ? value.filter((entry, i) => i < longest || stays?.(entry)) : value;
}

/** Adds the defaults of missing keys; existing values stay, even invalid ones. */
export const overDefaults = (content: StoredSettings = {}): StoredSettings => ({
  ...Object.fromEntries(Object.entries(SETTINGS).map(([key, { atFirst }]) => [key, atFirst])),
  ...content,
  // This computer's services may have had other addresses in an earlier build.
  ...(LOCAL_SERVICES && { apiBaseUrl: DEFAULT_API_BASE_URL }),
});
