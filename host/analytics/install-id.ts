import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { writeFileAtomic } from '../tools/atomic-file';
import { errorCode } from '../tools/error-message';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';

/** The identifier has a file of its own, so that a reset of the settings doesn't give the installation another one. */
const INSTALL_ID_FILE = 'install-id';
const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/;
const UUID_V7 = /^[\da-f]{8}-[\da-f]{4}-7[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/;

/** The identifier is made once for an installation. If the disk refuses to store it, it holds for this launch only. */
export function getInstallId(dataFolder: string): string {
  const file = join(dataFolder, INSTALL_ID_FILE);
  const minted = uuidV7(Date.now());
  try {
    const stored = readIfThere(file);
    if (stored !== null && UUID.test(stored)) return stored;
    if (stored !== null) logger.warn('Install id file is unreadable or malformed — minting a new one');
    writeFileAtomic(file, `${minted}\n`, { backup: false });
  } catch (error) {
    // A file that can't be read at present may hold the identifier, so it isn't overwritten.
    logger.warn('Could not persist install id — analytics identity is session-only', {
      error: redactedMessage(error),
    });
  }
  return minted;
}

function readIfThere(file: string): string | null {
  try {
    return readFileSync(file, 'utf8').trim();
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  }
}

/** A random identifier whose first 48 bits are the instant, in Unix milliseconds. */
export function uuidV7(instant: number): string {
  const time = instant.toString(16).padStart(12, '0');
  return `${time.slice(0, 8)}-${time.slice(8)}-7${randomUUID().slice(15)}`;
}

/** The instant of the installation; null for identifiers of earlier builds, which hold none. */
export const installedAtFrom = (installId: string): number | null =>
  UUID_V7.test(installId) ? Number.parseInt(installId.replace('-', '').slice(0, 12), 16) : null;
