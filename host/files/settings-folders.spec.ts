/*
 * Runs savingForPage against an in-memory store and a guard with fixed answers: "/picked" is known
 * without a check, and a check passes paths below "/docs/". The first test follows refused folders
 * back to their stored values; the second follows the order of saves.
 */
import { describe, expect, it, vi } from 'vitest';
import { savingForPage } from './settings-folders';

describe('a save of settings by the page', () => {
  function setUp(stored: Record<string, unknown>) {
    const settings = {
      get: (key: string) => stored[key],
      setAll: vi.fn<(sent: Readonly<Record<string, unknown>>) => Promise<void>>(async (sent) => {
        // Written back, so that a later save compares its folders with what the earlier one
        // stored.
        Object.assign(stored, sent);
      }),
    };
    const guard = {
      knows: (path: string) => path === '/picked',
      allows: vi.fn(async (path: unknown) => String(path).startsWith('/docs/')),
    };
    return { settings, guard, save: savingForPage(settings, guard) };
  }

  it('brings in no folder that is not open to it, and keeps everything else', async () => {
    const { settings, save } = setUp({
      sourceFolder: '/docs',
      destFolder: '',
      savedWorkflows: [{ id: 'a', sourceFolder: '/stored', name: 'A' }],
    });
    // "/" and "/etc" fail the check. Entry "a" gets back its stored "/stored"; "b" has no stored
    // entry, so its source becomes empty. It may still name "/stored", since a folder stored
    // anywhere in the settings counts as known.
    await save({
      theme: 'dark',
      sourceFolder: '/',
      destFolder: '/docs/results',
      savedWorkflows: [
        { id: 'a', sourceFolder: '/etc', destFolder: '/picked', name: 'B' },
        { id: 'b', sourceFolder: '/etc', destFolder: '/stored' },
        null,
      ],
      watchFolders: [{ id: 'w1', watchPath: '/etc' }],
    });
    expect(settings.setAll).toHaveBeenCalledExactlyOnceWith({
      theme: 'dark',
      sourceFolder: '/docs',
      destFolder: '/docs/results',
      savedWorkflows: [
        { id: 'a', sourceFolder: '/stored', destFolder: '/picked', name: 'B' },
        { id: 'b', sourceFolder: '', destFolder: '/stored' },
        null,
      ],
    });
  });

  it('happens at once, unless it waits for a look at a new folder; then later ones wait as well', async () => {
    const { settings, guard, save } = setUp({ savedWorkflows: [{ sourceFolder: '/stored' }] });
    void save({ savedWorkflows: [{ sourceFolder: '/stored', destFolder: '/picked' }] });
    // Nothing was awaited: without new folders, setAll is called before save returns its promise.
    expect(settings.setAll).toHaveBeenCalledTimes(1);
    expect(guard.allows).not.toHaveBeenCalled();

    // The second save names no folder, yet has to queue behind the first, which waits for the
    // guard.
    const saves = [save({ destFolder: '/docs/new', theme: 'first' }), save({ theme: 'second' })];
    expect(settings.setAll).toHaveBeenCalledTimes(1);
    await Promise.all(saves);
    expect(settings.setAll.mock.calls.slice(1).map(([{ theme }]) => theme)).toEqual(['first', 'second']);
  });
});
