import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { redactedMessage, scrubSecrets, withoutPasswords } from './secrets/redact';
import { withoutSecrets } from './settings-store';
import type { SettingsStore } from './settings-store';
import { writeFileAtomicAsync } from './tools/atomic-file';
import { logger } from './tools/logger';

/** The key in the settings that says that there is nothing left to clean. */
const CLEAN = 'oldLogsClean';

/**
 * Earlier versions wrote passwords into logs, as services quoted them, and kept damaged settings with all that they
 * said. Their files are cleaned once, as soon as the passwords are known.
 */
export async function cleanOldLogs(settings: SettingsStore, dataFolder: string): Promise<void> {
  if (settings.getAll()[CLEAN] === true) return;
  try {
    // Listed before any run can write a log of its own.
    const runLogs = await filesIn(join(dataFolder, 'run-logs'), /\.log$/);
    await settings.opened();
    logger.beginAnew();
    const cleanLog = (text: string): string => scrubSecrets(withoutPasswords(text));
    for (const file of [...runLogs, ...(await filesIn(dataFolder, /^orvend\.log\.old$/))])
      await rewrite(file, cleanLog);
    for (const file of await filesIn(dataFolder, /^settings\.corrupt-/)) await rewrite(file, withoutSecrets);
    await settings.set(CLEAN, true);
  } catch (error) {
    logger.warn('Old logs could not be cleaned — will retry next launch', { error: redactedMessage(error) });
  }
}

async function filesIn(folder: string, names: RegExp): Promise<string[]> {
  const found = await readdir(folder).catch(() => []);
  return found.filter((name) => names.test(name)).map((name) => join(folder, name));
}

async function rewrite(file: string, change: (text: string) => string): Promise<void> {
  const text = await readFile(file, 'utf8');
  const rest = change(text);
  if (rest !== text) await writeFileAtomicAsync(file, rest, { backup: false });
}
