import { Injectable, inject } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import type { AppSettings } from '@orvend/core-utils';

/** What the page may write of the settings file; every other key has a writer of its own. */
const PREFERENCE_KEYS = [
  'sourceFolder',
  'destFolder',
  'apiBaseUrl',
  'onboardingCompleted',
  'backgroundMode',
  'notifyOnAutomaticRuns',
  'theme',
  'executionMode',
] as const satisfies readonly (keyof AppSettings)[];
export type PreferenceKey = (typeof PREFERENCE_KEYS)[number];

@Injectable({ providedIn: 'root' })
export class SettingsService {
  private readonly bridge = inject(BridgeService);

  /** Every stored key, also those that the settings store doesn't keep. */
  load(): Promise<AppSettings | null> {
    return this.bridge.invoke('settings:get');
  }

  /** Writes the preferences that the record holds, and nothing else of it. */
  save(settings: Partial<AppSettings>): Promise<void> {
    const preferences = PREFERENCE_KEYS.filter((key) => key in settings).map((key) => [key, settings[key]]);
    return this.bridge.invoke('settings:set', Object.fromEntries(preferences));
  }
}
