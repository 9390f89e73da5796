import type { AppWindow, Desktop } from '@orvend/platform-desktop';
import { pushTo } from '../push';
import type { RequestRegistry } from '../request-registry';
import { parseRunFinishedNotice, showRunNotification } from '../run-notifications';

export function registerNotificationHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'notify'>,
  windows: { getMainWindow(): AppWindow | null },
  settings: { get(key: 'notifyOnAutomaticRuns'): boolean },
): void {
  registry.handle('notification:run-finished', (argument) => {
    const notice = parseRunFinishedNotice(argument);
    if (!notice) return false;
    return showRunNotification(notice, {
      enabled: () => settings.get('notifyOnAutomaticRuns'),
      windowFocused: () => windows.getMainWindow()?.focused ?? false,
      openRun: (runId) => openRunInHistory(windows.getMainWindow(), runId),
      present: ({ title, body }, onClick) => desktop.notify(title, body, onClick),
    });
  });
}

/** The click may come long after the run; it makes no window of its own. */
function openRunInHistory(window: AppWindow | null, runId: string): void {
  if (!window || window.destroyed) return;
  if (window.minimized) window.restore();
  window.show();
  window.focus();
  pushTo(window, 'run:open', runId);
}
