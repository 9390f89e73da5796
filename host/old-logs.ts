import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import { redactedMessage, scrubSecrets, withoutPasswords } from './secrets/redact';
import { withoutSecrets } from './settings-store';
import type { SettingsStore } from './settings-store';
import { writeFileAtomicAsync } from './tools/atomic-file';
import { noneIfGone } from './tools/error-message';
import { logger } from './tools/logger';

/** The key in the settings that says what is clean: `true` for all of it. */
const CLEAN = 'oldQuotesGone';
const HISTORY = 'history';

/** What a service said of a step that takes a password, up to the next event of a run's log. */
const QUOTES = /((?:^|\n)\S+ {2}Step \d+: (?:P|Unp)rotect PDF failed - )[^]*?(?=\n\d{4}-\d\d-\d\dT|\n?$)/g;

/**
 * Earlier versions wrote passwords into History and logs, as services quoted them, and kept damaged settings with all
 * that they said. This is cleaned once. Nobody knows the passwords of deleted workflows, so what may quote one goes.
 */
export async function cleanOldLogs(settings: SettingsStore, dataFolder: string): Promise<void> {
  const { [CLEAN]: clean, runHistory } = settings.getAll();
  if (clean === true) return;
  try {
    const [runLogs] = await Promise.all([
      // Listed before any run can write a log of its own.
      filesIn(join(dataFolder, 'run-logs'), /\.log$/),
      // Changed before the page gets the runs, which it writes back as a whole. Once, though the key store may stay locked
      // for many launches: what services say from now on has no passwords in it.
      ...(clean === HISTORY
        ? []
        : [settings.set('runHistory', withoutQuotes(runHistory)), settings.set(CLEAN, HISTORY)]),
    ]);
    await settings.opened();
    logger.beginAnew();
    const cleanLog = (text: string): string => scrubSecrets(withoutPasswords(text.replace(QUOTES, '$1[REDACTED]')));
    for (const file of runLogs) await rewrite(file, cleanLog);
    for (const file of await filesIn(dataFolder, /^orvend\.log\.old$/)) {
      await rewrite(file, (text) => cleanLog(withoutSecrets(text)));
    }
    for (const file of await filesIn(dataFolder, /^settings\.corrupt-/)) await rewrite(file, withoutSecrets);
    await settings.set(CLEAN, true);
  } catch (error) {
    logger.warn('Old logs could not be cleaned — will retry next launch', { error: redactedMessage(error) });
  }
}

const runWithFiles = z.looseObject({ fileResults: z.array(z.unknown()) });
const quotingFile = z.looseObject({ failure: z.looseObject({ stepName: z.enum(['Protect PDF', 'Unprotect PDF']) }) });

function withoutQuotes(runs: unknown): unknown {
  if (!Array.isArray(runs)) return runs;
  return runs.map((run: unknown) => {
    const { data } = runWithFiles.safeParse(run);
    return data ? { ...data, fileResults: data.fileResults.map(withoutQuote) } : run;
  });
}

function withoutQuote(file: unknown): unknown {
  const { data } = quotingFile.safeParse(file);
  return data ? { ...data, failure: { ...data.failure, error: '', serviceSentence: '' } } : file;
}

async function filesIn(folder: string, names: RegExp): Promise<string[]> {
  const found = await readdir(folder).catch(noneIfGone);
  return found.filter((name) => names.test(name)).map((name) => join(folder, name));
}

async function rewrite(file: string, change: (text: string) => string): Promise<void> {
  const text = await readFile(file, 'utf8');
  const rest = change(text);
  if (rest !== text) await writeFileAtomicAsync(file, rest, { backup: false });
}
