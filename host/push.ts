import type { AppWindow } from '@orvend/platform-desktop';
import type { PushKind } from './bridge-channels';
import { logger } from './logger';
import { redactedMessage } from './redact';

/** Tells a page something; dropped when the page is gone, and nobody waits for it. */
export function pushTo(window: AppWindow | null, kind: PushKind, payload: unknown): void {
  if (!window || window.destroyed) return;
  window.push(kind, payload).catch((error: unknown) => {
    logger.debug('Push was not delivered', { kind, error: redactedMessage(error) });
  });
}
