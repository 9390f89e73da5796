import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import * as z from 'zod';
import { ReadableError, errorCode, errorMessage, isGone } from '../tools/error-message';
import { isCopy } from '../tools/is-copy';
import { logger } from '../tools/logger';
import { redact, redactedMessage } from '../secrets/redact';
import {
  CURRENT_SETTINGS_SCHEMA_VERSION,
  SETTINGS_MIGRATIONS,
  getSettingsFileVersion,
  runSettingsMigrations,
} from './settings-migrations';
import type { SettingsContent, SettingsMigration } from './settings-migrations';
import { setAside } from './damaged-settings';
import { isTooDeep } from './nesting';
import { overDefaults } from './schema';
import type { StoredSettings } from './schema';

/** The key in the file for what marks that file, so that a copy shows. */
export const FILE_MARK = 'fileMark';

/** "reset_to_defaults" is the one outcome that lost the user's settings. */
export type SettingsLoadOutcome = { kind: 'normal' } | { kind: 'reset_to_defaults'; quarantineOk: boolean };

export interface LoadedSettings {
  settings: StoredSettings;
  /** Sentences for the user, in the order in which they arose. */
  warnings: string[];
  outcome: SettingsLoadOutcome;
  /** Whether the settings differ from the file and must be saved. */
  writeBack: boolean;
  /** Whether a damaged settings file couldn't be moved away. It must not become the backup, which is still good. */
  damagedInPlace: boolean;
  /** Whether runs may have ended and files may have been processed of which the settings don't know. */
  mayBeOutdated: boolean;
}

type StoredFile =
  | { kind: 'missing' }
  | { kind: 'readable'; content: SettingsContent; mark: unknown }
  | { kind: 'damaged'; error: string };

const READ_ATTEMPTS = 3;
const READ_BACKOFF_MS = 100;

/** Fails when there are settings that can't be read: others would otherwise be written in their place. */
export async function loadSettings(
  file: string,
  migrations: readonly SettingsMigration[] = SETTINGS_MIGRATIONS,
): Promise<LoadedSettings> {
  const stored = await readStored(file);
  const normal = { outcome: { kind: 'normal' }, damagedInPlace: false, mayBeOutdated: false } as const;
  if (stored.kind === 'readable') {
    const mayBeOutdated = await isCopy(file, stored.mark);
    return { ...normal, ...applySchemaVersioning(stored.content, migrations), mayBeOutdated };
  }
  if (stored.kind === 'damaged') {
    logger.warn('settings.json unreadable — attempting backup recovery', { error: stored.error });
  }

  const backup = await readStored(`${file}.bak`);
  if (backup.kind === 'readable') {
    const [setAside, sentence] =
      stored.kind === 'missing'
        ? [true, 'Your settings file was missing, so your settings were restored from a backup.']
        : [await quarantine(file), "Your settings couldn't be read, so they were restored from a backup."];
    const restored = applySchemaVersioning(backup.content, migrations);
    return {
      ...normal,
      settings: restored.settings,
      warnings: [sentence, ...restored.warnings],
      writeBack: true,
      damagedInPlace: !setAside,
      mayBeOutdated: true,
    };
  }
  if (backup.kind === 'damaged') logger.warn('settings.json.bak also unreadable', { error: backup.error });

  const defaults = { ...normal, settings: overDefaults(), warnings: [], writeBack: false };
  if (stored.kind === 'missing') return defaults;
  const quarantineOk = await quarantine(file);
  const sentence = "Your settings couldn't be read and there was no backup, so they were reset to the defaults.";
  return {
    ...defaults,
    warnings: quarantineOk ? [sentence, 'The old file was kept for support.'] : [sentence],
    outcome: { kind: 'reset_to_defaults', quarantineOk },
  };
}

async function readStored(path: string): Promise<StoredFile> {
  for (let attempt = 1; ; attempt++) {
    try {
      return parseStored(await readFile(path, 'utf8'));
    } catch (error) {
      if (isGone(error)) return { kind: 'missing' };
      if (attempt === READ_ATTEMPTS) {
        const code = errorCode(error) ?? 'unknown error';
        throw new ReadableError(`It can't open its settings in ${path} (${code}). They are unchanged.`, {
          cause: error,
        });
      }
      // Another program may hold the file for a moment.
      await wait(READ_BACKOFF_MS);
    }
  }
}

function parseStored(text: string): StoredFile {
  let content: unknown;
  try {
    // Some editors put a mark before the text.
    content = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch {
    // The parser's own message quotes the file, and with it perhaps a password.
    return { kind: 'damaged', error: 'The file holds no valid JSON' };
  }
  if (isTooDeep(content)) return { kind: 'damaged', error: 'The file is nested too deeply' };
  const { data: settings } = z.record(z.string(), z.unknown()).safeParse(content);
  if (!settings) return { kind: 'damaged', error: 'The file holds no settings object' };
  const { [FILE_MARK]: mark, ...others } = settings;
  return { kind: 'readable', content: others, mark };
}

async function quarantine(file: string): Promise<boolean> {
  try {
    await setAside(file);
    return true;
  } catch (error) {
    logger.warn('Failed to quarantine corrupt settings file', { error: redactedMessage(error) });
    return false;
  }
}

function applySchemaVersioning(
  content: SettingsContent,
  migrations: readonly SettingsMigration[],
): Pick<LoadedSettings, 'settings' | 'warnings' | 'writeBack'> {
  const version = getSettingsFileVersion(content);
  const asRead = { settings: overDefaults(content), writeBack: false };
  if (version > CURRENT_SETTINGS_SCHEMA_VERSION) {
    const versions = `schema ${version}, this version supports ${CURRENT_SETTINGS_SCHEMA_VERSION}`;
    return {
      ...asRead,
      warnings: [
        `settings.json was written by a newer version of this app (${versions}); it was loaded as-is without migration.`,
      ],
    };
  }
  try {
    const { content: current, migrated } = runSettingsMigrations(content, migrations);
    if (migrated) {
      logger.info('settings.json migrated', { from: version, to: CURRENT_SETTINGS_SCHEMA_VERSION });
    }
    return { settings: overDefaults(current), warnings: [], writeBack: migrated };
  } catch (error) {
    const reason = errorMessage(error);
    logger.warn('settings migration failed — loading settings at their original schema version', {
      error: redact(reason),
    });
    return {
      ...asRead,
      warnings: [`Settings could not be upgraded to the current schema version and were loaded as-is (${reason}).`],
    };
  }
}
