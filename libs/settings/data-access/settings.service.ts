import { Injectable, inject } from '@angular/core';
import type { SettingsChanges, WatchFolderConfig } from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';
import { DEFAULT_APP_SETTINGS } from '@orvend/core-utils';
import type { AppSettings } from '@orvend/core-utils';
import * as z from 'zod';

const KEYS = Object.keys(DEFAULT_APP_SETTINGS) as (keyof AppSettings)[];
/** What the page may write of the settings file; every other key has a writer of its own. */
export type PreferenceKey = keyof AppSettings & keyof SettingsChanges;
const PREFERENCE_KEYS = KEYS.filter((key): key is PreferenceKey => key !== 'schemaVersion' && key !== 'watchFolders');

const watch = z.looseObject({
  id: z.string(),
  watchPath: z.string(),
  workflowId: z.string(),
  workflowName: z.string(),
  destPath: z.string(),
  enabled: z.boolean(),
  debounceMs: z.number(),
  createdAt: z.string(),
  seenFiles: z.array(z.string()).exactOptional(),
} satisfies Record<keyof WatchFolderConfig, z.ZodType>);

/** The file may have been edited by hand: a value of the wrong kind reads as the default. */
const storedSettings = z.looseObject({
  schemaVersion: z.number().catch(DEFAULT_APP_SETTINGS.schemaVersion),
  sourceFolder: z.string().catch(DEFAULT_APP_SETTINGS.sourceFolder),
  destFolder: z.string().catch(DEFAULT_APP_SETTINGS.destFolder),
  apiBaseUrl: z.string().catch(DEFAULT_APP_SETTINGS.apiBaseUrl),
  onboardingCompleted: z.boolean().catch(DEFAULT_APP_SETTINGS.onboardingCompleted),
  watchFolders: z.array(watch.nullable().catch(null)).catch([]),
  backgroundMode: z.boolean().catch(DEFAULT_APP_SETTINGS.backgroundMode),
  notifyOnAutomaticRuns: z.boolean().catch(DEFAULT_APP_SETTINGS.notifyOnAutomaticRuns),
  theme: z.enum(['system', 'light', 'dark']).catch(DEFAULT_APP_SETTINGS.theme),
  executionMode: z.enum(['cloud', 'local', 'hybrid']).catch(DEFAULT_APP_SETTINGS.executionMode),
} satisfies Record<keyof AppSettings, z.ZodType>);

/** Reads and writes the settings file. Other keys than the preferences are returned unchecked. */
@Injectable({ providedIn: 'root' })
export class SettingsService {
  private readonly bridge = inject(BridgeService);

  /** Every stored key, also those that the settings store doesn't keep. */
  async load(): Promise<AppSettings | null> {
    const { data } = storedSettings.safeParse(await this.bridge.invoke('settings:get'));
    return data ? { ...data, watchFolders: data.watchFolders.filter((one) => one !== null) } : null;
  }

  /** Writes the preferences that the record holds, and nothing else of it. */
  save(settings: Partial<AppSettings>): Promise<void> {
    return this.bridge.invoke('settings:set', pick(settings, PREFERENCE_KEYS));
  }
}

/** Leaves out the lists in the stored record, which belong to other stores. */
export const withoutLists = (stored: AppSettings): AppSettings => ({ ...DEFAULT_APP_SETTINGS, ...pick(stored, KEYS) });

function pick<Source extends object, Key extends keyof Source>(source: Source, keys: readonly Key[]) {
  const picked: Partial<Pick<Source, Key>> = {};
  for (const key of keys) if (key in source) picked[key] = source[key];
  return picked;
}
