import { setTimeout as wait } from 'node:timers/promises';
import type { SecretCipher } from '@orvend/platform-desktop';

const RETRY_MS = 60_000;
const LONGEST_RETRY_MS = 60 * 60_000;

/**
 * Settles when the key store opens, also at another caller's request. The pauses between attempts grow, since a locked
 * key store asks the person for the password each time.
 */
export async function keyStoreOpens(keyStore: Pick<SecretCipher, 'open' | 'opened'>): Promise<void> {
  for (let pause = RETRY_MS; !(await keyStore.open()); pause = Math.min(pause * 2, LONGEST_RETRY_MS)) {
    await Promise.race([keyStore.opened, wait(pause, undefined, { ref: false })]);
  }
}
