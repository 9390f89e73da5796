import { readFile } from 'node:fs/promises';
import { DocumentError } from '../method';
import { pathOf, missingProgram } from '../programs';

/** What may forbid it on each kind of system, and the value that allows it. */
const SETTINGS = [
  ['kernel.apparmor_restrict_unprivileged_userns', '1', '0'],
  ['kernel.unprivileged_userns_clone', '0', '1'],
  ['user.max_user_namespaces', '0', '10000'],
] as const;

/** Documents come from strangers: without this protection none is opened. */
export async function protectionMissing(): Promise<DocumentError> {
  if (!pathOf('bwrap')) return missingProgram('bwrap');
  const detail =
    'Documents are opened only where they can’t reach the rest of this computer, and it doesn’t allow that.';
  for (const [name, forbidden, allowed] of SETTINGS) {
    const value = await readFile(`/proc/sys/${name.replaceAll('.', '/')}`, 'utf8').catch(() => '');
    if (value.trim() !== forbidden) continue;
    return new DocumentError('ProtectionMissing', `${detail} Allow it with: sudo sysctl -w ${name}=${allowed}`);
  }
  return new DocumentError(
    'ProtectionMissing',
    `${detail} It needs user namespaces; a container may have to get them.`,
  );
}
