import { join } from 'node:path';
import type { AppWindow } from '@orvend/platform-desktop';
import { FolderLooks } from '../../host/folder-looks';
import { FolderWatcherService } from '../../host/folder-watcher';
import { PathGuard } from '../../host/files/path-guard';
import { SettingsStore } from '../../host/settings-store';

/** The main process's folder watcher with its own data folder. `take` receives the new files in place of the page. */
export async function openFolderHost(
  dataFolder: string,
  take: (files: readonly string[]) => void,
  times: { settleMs: number; answerMs: number },
) {
  const nothing = () => new Uint8Array();
  const open = { open: () => Promise.resolve(true), opened: Promise.resolve(), problem: null };
  const cipher = { ...open, encrypt: nothing, decrypt: () => '' };
  const settings = new SettingsStore(dataFolder, cipher);
  await settings.init();
  const push = (_kind: string, payload: unknown): Promise<boolean> => {
    take((payload as { files: string[] }).files);
    return Promise.resolve(true);
  };
  // The watcher uses no other members of the window.
  const page = { destroyed: false, push } as unknown as AppWindow;
  const looks = new FolderLooks();
  const guard = new PathGuard(settings, dataFolder, looks);
  const windows = { getMainWindow: () => page };
  const watcher = new FolderWatcherService(settings, windows, guard, looks, { ...times, tendMs: 30_000 });
  return { settings, looks, guard, watcher, settingsFile: join(dataFolder, 'settings.json') };
}
