import { setTimeout as wait } from 'node:timers/promises';
import type { SecretCipher } from '@orvend/platform-desktop';

const LOOK_AGAIN_MS = 30_000;

/** Settles when the key store opens, whoever opens it. The person is asked once; after that, this only looks. */
export async function keyStoreOpens(keyStore: Pick<SecretCipher, 'open' | 'opened'>): Promise<void> {
  while (!(await keyStore.open())) {
    await Promise.race([keyStore.opened, wait(LOOK_AGAIN_MS, undefined, { ref: false })]);
  }
}
