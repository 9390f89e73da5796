import { fileURLToPath } from 'node:url';
import { certificatesIn } from '../platform/cloud/certificates.mjs';

/** Makes what `deploymentDefines('local')` reads, so it runs before a local build. */
export async function ensureAuthority() {
  await certificatesIn(fileURLToPath(new URL('../.local/cloud/', import.meta.url)));
}
