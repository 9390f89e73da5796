/*
 * Compares one save by the page, entry by entry, with what is stored. A folder that the guard
 * refuses is expected to give way to the stored one of the entry with the same id, or to an empty
 * text where nothing is stored.
 */
import { expect, it } from 'vitest';
import { confineSettingsFolders } from './settings-folders';

it('lets a save by the page bring in no folder that is not open to it, and keeps everything else', () => {
  const stored = {
    sourceFolder: '/docs',
    destFolder: '',
    savedWorkflows: [{ id: 'a', sourceFolder: '/docs', name: 'A' }],
    // Not open by itself, but the page sends it back with every change of the list.
    watchFolders: [{ id: 'w1', watchPath: '/watched', destPath: '/out', seenFiles: ['kept'] }],
  };
  // Only paths under /docs are open, so "/", "/etc", "/watched" and "/out" are not. Watch w1 is
  // still expected to keep "/watched", which is stored already, while its "/etc" turns back into
  // "/out".
  const guard = { allows: (path: unknown) => String(path).startsWith('/docs') };
  const sent = {
    theme: 'dark',
    sourceFolder: '/',
    destFolder: '/docs/results',
    savedWorkflows: [
      { id: 'a', sourceFolder: '/etc', destFolder: '/docs/new', name: 'B' },
      { id: 'b', sourceFolder: '/etc' },
      null,
    ],
    watchFolders: [
      { id: 'w1', watchPath: '/watched', destPath: '/etc', seenFiles: [] },
      { id: 'w2', watchPath: '/etc', destPath: '' },
    ],
  };
  expect(confineSettingsFolders(sent, { get: (key) => stored[key] }, guard)).toEqual({
    theme: 'dark',
    sourceFolder: '/docs',
    destFolder: '/docs/results',
    savedWorkflows: [
      { id: 'a', sourceFolder: '/docs', destFolder: '/docs/new', name: 'B' },
      { id: 'b', sourceFolder: '' },
      null,
    ],
    watchFolders: [
      { id: 'w1', watchPath: '/watched', destPath: '/out', seenFiles: ['kept'] },
      { id: 'w2', watchPath: '', destPath: '' },
    ],
  });
});
