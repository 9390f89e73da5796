/*
 * Drives `TrayManager` through a fake desktop that records calls and keeps the current menu, so
 * the tests can read labels and choose entries as a person would. The folder watcher is the real
 * service with stubbed dependencies, which lets its own pause notices reach the menu.
 */
import { describe, expect, it, vi } from 'vitest';
import { looksFromHere } from '../folder-looks';
import { FolderWatcherService } from '../folder-watcher';
import { logger } from '../tools/logger';
import { FakeDesktop } from '../testing/fake-desktop';
import { TrayManager } from './tray-manager';

vi.spyOn(logger, 'info').mockReturnValue();
const error = vi.spyOn(logger, 'error').mockReturnValue();

function setUp(platform: NodeJS.Platform = 'linux') {
  const desktop = new FakeDesktop('/data');
  const windows = { showMainWindow: vi.fn() };
  const watcher = new FolderWatcherService(
    { get: () => [], set: async () => undefined },
    { getMainWindow: () => null },
    { allows: async () => true, knows: () => true, reopenDir: async () => undefined },
    looksFromHere,
  );
  const tray = new TrayManager(desktop, windows, watcher, '/app/dist/host', platform);
  // Reads the menu anew at each call, since a refresh replaces it. There must be a tray by then.
  const labels = (): unknown[] => desktop.tray!.menu.map((entry) => (entry === 'separator' ? '-' : entry.label));
  const choose = (label: string): void => {
    const entry = desktop.tray!.menu.find((item) => item !== 'separator' && item.label === label);
    // Choosing by label therefore also checks that the label is on the menu at that moment.
    if (!entry || entry === 'separator') throw new Error(`No entry ${label}`);
    entry.choose();
  };
  return { desktop, windows, watcher, tray, labels, choose };
}

describe('TrayManager', () => {
  it('makes one tray, whose entries do what they say', () => {
    const { desktop, windows, watcher, tray, labels, choose } = setUp();
    // Without a tray, neither this nor `destroy` does anything, which is why `createTray` is the
    // only call recorded below.
    tray.refreshMenu();
    tray.destroy();
    tray.create();
    tray.create();
    expect(desktop.calls).toEqual(['createTray']);
    expect(desktop.tray!.tooltip).toBe('Ostrel Orvend');
    expect(labels()).toEqual(['Open Ostrel Orvend', '-', 'Pause folder watching', '-', 'Quit Ostrel Orvend']);

    choose('Open Ostrel Orvend');
    desktop.tray!.onClick();
    expect(windows.showMainWindow).toHaveBeenCalledTimes(2);

    // The entry pauses the watcher, whose notice makes the tray rebuild its menu. Without that,
    // the lookup of the Resume label two lines on would throw.
    choose('Pause folder watching');
    expect(watcher.isPaused()).toBe(true);
    choose('Resume folder watching');
    expect(watcher.isPaused()).toBe(false);
    expect(labels()[2]).toBe('Pause folder watching');

    // Pauses without using the menu, and the label has to follow all the same.
    watcher.pauseAll();
    expect(labels()[2]).toBe('Resume folder watching');

    // Quitting only asks the desktop; the tray stays until `destroy` is called.
    choose('Quit Ostrel Orvend');
    tray.destroy();
    expect(desktop.calls).toEqual(['createTray', 'quit', 'destroyTray']);
    expect(tray.isActive()).toBe(false);
  });

  it('goes on without a tray where there is none, and tries again when asked again', () => {
    const { desktop, tray } = setUp();
    // The error is caught and no tray is remembered, so the second `create` isn't stopped by the
    // check for an existing one.
    desktop.trayFails = true;
    tray.create();
    expect(tray.isActive()).toBe(false);
    expect(error).toHaveBeenCalledWith('Failed to create tray', { error: 'No tray on this desktop' });
    desktop.trayFails = false;
    tray.create();
    expect(tray.isActive()).toBe(true);
  });

  it('leaves a click on the icon to the menu on macOS', () => {
    const { desktop, windows, tray } = setUp('darwin');
    tray.create();
    desktop.tray!.onClick();
    expect(windows.showMainWindow).not.toHaveBeenCalled();
  });
});
