/*
 * Follows preferences on their way between the settings file and the store: what a load keeps,
 * what a save sends, and what becomes of a change that could not be saved. `MainProcess` answers
 * the bridge's channels by name, fails a call when its answer is an Error, and lists through
 * `sent` what a channel received. Store and service are the real ones, so the payloads of
 * `settings:set` show the whole way from a setter to the bridge.
 */
import { TestBed } from '@angular/core/testing';
import { DEFAULT_APP_SETTINGS } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { SettingsStore } from './settings-store';
import { SettingsService } from './settings.service';

/**
 * The space before the address is deliberate: `settings` keeps it as stored, and only the computed
 * `apiBaseUrl` trims it.
 */
const STORED = { ...DEFAULT_APP_SETTINGS, apiBaseUrl: ' https://api.example ', sourceFolder: '/in' };

describe('SettingsStore', () => {
  it('keeps the preferences of what was stored, and nothing that belongs to others', () => {
    const store = TestBed.inject(SettingsStore);
    expect(store.settings()).toEqual(DEFAULT_APP_SETTINGS);
    store.setLoading(true);
    const withLists = { ...STORED, runHistory: [], savedWorkflows: [] };
    store.loadSettings(withLists);
    expect(store.settings()).toEqual(STORED);
    expect(store.apiBaseUrl()).toBe('https://api.example');
    expect([store.isLoading(), store.settingsLoaded()]).toEqual([false, true]);
  });

  it('changes only the folders that are given, to nothing as well', () => {
    const store = TestBed.inject(SettingsStore);
    store.updateFolders({ sourceFolder: '/in', destFolder: '/out' });
    // An empty string is not `undefined`, so it clears the source folder, while the destination
    // that was left out stays '/out'.
    store.updateFolders({ sourceFolder: '' });
    expect(store.settings()).toEqual({ ...DEFAULT_APP_SETTINGS, destFolder: '/out' });
  });

  it('never writes defaults over stored preferences that it could not read', async () => {
    const main = new MainProcess({ 'settings:get': new Error('EIO') });
    await expect(TestBed.inject(SettingsService).load()).rejects.toThrow();
    const store = TestBed.inject(SettingsStore);
    // After the failed load the store still holds defaults, so a save of the whole record would
    // overwrite good values on disk.
    store.setBackgroundMode(false);
    expect(await store.persistSettings('backgroundMode')).toBe(true);
    expect(main.sent('settings:set')).toEqual([{ backgroundMode: false }]);
  });

  it.each([
    [new Error('Permission denied'), 'Permission denied'],
    [new Error("Error invoking remote method 'settings:set': Error: ENOSPC: no space left"), 'ENOSPC: no space left'],
    [new Error(), 'An unknown error occurred'],
  ])('keeps the change when it could not be stored, and says why: %s', async (failure, reason) => {
    const main = new MainProcess({ 'settings:set': failure });
    const store = TestBed.inject(SettingsStore);
    store.setTheme('dark');
    expect(await store.persistSettings('theme')).toBe(false);
    expect(store.saveError()).toBe(`Settings could not be saved: ${reason}`);
    expect([store.settings().theme, store.isSaving()]).toEqual(['dark', false]);

    main.answer('settings:set', undefined);
    store.setBackgroundMode(false);
    expect(await store.persistSettings('backgroundMode')).toBe(true);
    expect(store.saveError()).toBeNull();
    // Nothing changed since the last save. This one shows that a success empties the list of
    // unsaved keys, since `theme` is no longer sent along.
    expect(await store.persistSettings('backgroundMode')).toBe(true);
    // The value that couldn't be saved is stored together with the next change.
    expect(main.sent('settings:set').slice(1)).toEqual([
      { theme: 'dark', backgroundMode: false },
      { backgroundMode: false },
    ]);
  });
});

describe('SettingsService', () => {
  it('reads the default in place of a value that was damaged, and keeps the others', async () => {
    // On its own this lacks `enabled`, `debounceMs` and `createdAt`, so in the damaged list it
    // reads as null and is dropped, like the literal null after it.
    const watch = { id: 'w1', watchPath: '/in', workflowId: 'w1', workflowName: '', destPath: '/out' };
    const watchFolders = [{ ...watch, enabled: true, debounceMs: 3000, createdAt: '' }];
    const damaged = { theme: 7, executionMode: 'turbo', watchFolders: [...watchFolders, watch, null] };
    new MainProcess({ 'settings:get': { ...STORED, ...damaged, runHistory: [] } });
    expect(await TestBed.inject(SettingsService).load()).toEqual({ ...STORED, watchFolders, runHistory: [] });
  });

  it('sends the preferences of a record and none of its lists', async () => {
    const main = new MainProcess();
    // Spreading an inline object gets the extra key past TypeScript's check for unknown
    // properties.
    await TestBed.inject(SettingsService).save({ ...STORED, ...{ runHistory: [] } });
    const [sent] = main.sent('settings:set');
    // `toEqual` treats an undefined property as absent, so this demands that neither key is sent.
    expect(sent).toEqual({ ...STORED, schemaVersion: undefined, watchFolders: undefined });
  });
});
