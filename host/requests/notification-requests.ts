/*
 * Shows a notification for a finished run and opens that run when it is clicked. The setting, the
 * focus and the window are passed as functions, so they are read when needed and not at
 * registration.
 */
import type { Desktop } from '@orvend/platform-desktop';
import { pushTo } from '../window/push';
import type { RequestRegistry } from './request-registry';
import { parseRunFinishedNotice, showRunNotification } from '../runs/run-notifications';
import type { WindowManager } from '../window/window-manager';

export function registerNotificationHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'notify'>,
  windows: Pick<WindowManager, 'getMainWindow' | 'showMainWindow'>,
  settings: { get(key: 'notifyOnAutomaticRuns'): boolean },
): void {
  /** Opens the run in the existing window. Nothing happens when the window is gone by the time of the click. */
  const openRun = (runId: string): void => {
    const window = windows.getMainWindow();
    if (!window || window.destroyed) return;
    // The window is brought up before the page is told which run to open.
    windows.showMainWindow();
    pushTo(window, 'run:open', runId);
  };

  registry.handle('notification:run-finished', (argument) => {
    const notice = parseRunFinishedNotice(argument);
    // A malformed notice answers false instead of rejecting.
    if (!notice) return false;
    return showRunNotification(notice, {
      enabled: () => settings.get('notifyOnAutomaticRuns'),
      windowFocused: () => windows.getMainWindow()?.focused ?? false,
      openRun,
      present: ({ title, body }, onClick) => desktop.notify(title, body, onClick),
    });
  });
}
