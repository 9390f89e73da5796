/*
 * Answers the page's questions about the application version and the tray. It also pushes the
 * tray's state whenever the desktop reports a change, so the page needn't ask again.
 */
import type { Desktop } from '@orvend/platform-desktop';
import { logger } from '../tools/logger';
import type { RequestRegistry } from './request-registry';

export function registerAppHandlers(
  registry: RequestRegistry,
  desktop: Pick<Desktop, 'appVersion' | 'hasTray' | 'on'>,
  push: (kind: 'app:tray-changed', hasTray: boolean) => void,
): void {
  registry.handle('app:version', () => desktop.appVersion);
  registry.handle('app:has-tray', () => desktop.hasTray);
  desktop.on('trayChanged', () => {
    logger.info(desktop.hasTray ? 'The desktop shows the tray' : 'The desktop shows no tray');
    push('app:tray-changed', desktop.hasTray);
  });
}
