import type { BridgePushes, PushKind } from '@orvend/bridge-contract';
import type { AppWindow } from '@orvend/platform-desktop';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';

/** Tells a page something; true once a listener of the page took it. */
export const push = <Kind extends PushKind>(
  window: AppWindow,
  kind: Kind,
  payload: BridgePushes[Kind],
): Promise<boolean> => window.push(kind, payload);

/** Sends something to a page without waiting; nothing happens when the page is gone. */
export function pushTo<Kind extends PushKind>(window: AppWindow | null, kind: Kind, payload: BridgePushes[Kind]): void {
  if (!window || window.destroyed) return;
  push(window, kind, payload).catch((error: unknown) => {
    logger.debug('Push was not delivered', { kind, error: redactedMessage(error) });
  });
}
