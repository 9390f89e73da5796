import type { ChildProcess } from 'node:child_process';
import { execFile, spawn } from 'node:child_process';
import { access, constants } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

const STARTED_AFTER_MS = 1_000;

export interface CommandResult {
  code: number;
  output: string;
}

/** Runs a program to its end; fails only when it could not be started. */
export function run(
  command: string,
  args: string[],
  options: { signal?: AbortSignal; env?: NodeJS.ProcessEnv } = {},
): Promise<CommandResult> {
  return new Promise((resolve, reject) => {
    execFile(command, args, { ...options, encoding: 'utf8', maxBuffer: 16 * 1024 * 1024 }, (error, output) => {
      if (!error) resolve({ code: 0, output });
      else if (typeof error.code === 'number') resolve({ code: error.code, output });
      else reject(new Error(`${command}: ${error.message}`, { cause: error }));
    });
  });
}

/**
 * Shows a dialog. Where the system lacks the desktop's language, as containers do, `zenity` would otherwise answer
 * "Gr??e.pdf", and show no text with such letters.
 */
export const runDialog = (args: string[], signal?: AbortSignal): Promise<CommandResult> =>
  run('zenity', args, { ...(signal && { signal }), env: { ...process.env, CHARSET: 'UTF-8' } });

export const quotedForShell = (argument: string): string => `'${argument.replaceAll("'", String.raw`'\''`)}'`;

/** Starts a program that runs independently. The start has succeeded if the program still runs after a moment. */
export async function launch(command: string, args: string[]): Promise<ChildProcess> {
  const child = spawn(command, args, { detached: true, stdio: 'ignore' });
  child.unref();
  const ended = new Promise<void>((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', (code) => {
      if (code === 0) resolve();
      else reject(new Error(`${command} ended with code ${code ?? 'none'}`));
    });
  });
  await Promise.race([ended, delay(STARTED_AFTER_MS, undefined, { ref: false })]);
  return child;
}

/** Sends a signal to a program that was started in a group of its own, and to all that it started. */
export function signalGroup(leader: number, signal: NodeJS.Signals): void {
  try {
    process.kill(-leader, signal);
  } catch {
    // All processes of the group have ended.
  }
}

/** The full path of the installed browser, whose name depends on the distribution. */
export async function findChromium(): Promise<string | null> {
  for (const name of ['chromium', 'chromium-browser']) {
    for (const folder of (process.env['PATH'] ?? '').split(delimiter)) {
      const file = join(folder, name);
      const found = await access(file, constants.X_OK).then(
        () => true,
        () => false,
      );
      if (found) return file;
    }
  }
  return null;
}
