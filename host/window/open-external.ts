import type { Desktop } from '@orvend/platform-desktop';
import type { LocalServices } from '../tools/deployment';
import { LOCAL_SERVICES } from '../tools/deployment';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';

/** Opens a web address in the system's browser when it is https; never fails, so callers needn't wait. */
export async function openExternalSafely(
  desktop: Pick<Desktop, 'openAddress'>,
  address: unknown,
  services: Pick<LocalServices, 'identityOrigin'> | null = LOCAL_SERVICES,
): Promise<void> {
  if (typeof address !== 'string' || !(address.startsWith('https://') || isLocalSignIn(address, services))) {
    logger.warn('openExternalSafely blocked non-https url');
    return;
  }
  try {
    await desktop.openAddress(address);
  } catch (error) {
    logger.warn('openExternalSafely failed', { error: redactedMessage(error) });
  }
}

/** In a local build, the identity provider runs on this machine and uses plain http. */
const isLocalSignIn = (address: string, services: Pick<LocalServices, 'identityOrigin'> | null): boolean =>
  services !== null && address.startsWith(`${services.identityOrigin}/`);
