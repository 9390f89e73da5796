import type { ChildProcess } from 'node:child_process';
import { spawn } from 'node:child_process';
import { readFile, readlink, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { findChromium, signalGroup } from '../system/commands';
import { crashReportsIn, prepareProfile } from './browser-profile';
import { ProtocolPipe } from './protocol-pipe';

/** The time limit for each step of a start. */
const STEP_LIMIT_MS = 60_000;
const END_LIMIT_MS = 2_000;

export interface BrowserOptions {
  /** Folder that no other browser uses; made when missing. */
  profile: string;
  flags: string[];
  /** Gives up a browser that is still starting. */
  cancelled: AbortSignal;
}

export interface BrowserExit {
  code: number | null;
  signal: NodeJS.Signals | null;
}

/** One running Chromium, driven over a pipe: it opens no port, and ends when this process ends. */
export class BrowserProcess {
  private constructor(
    readonly pipe: ProtocolPipe,
    readonly exited: Promise<BrowserExit>,
    private readonly group: number,
    private readonly cancelled: AbortSignal,
    private readonly lastWords: () => string,
  ) {}

  static async start(options: BrowserOptions): Promise<BrowserProcess> {
    await clearLeftovers(options.profile);
    // A failure, for example on a full disk, doesn't keep the window from opening.
    await prepareProfile(options.profile).catch((error: unknown) =>
      process.emitWarning(`Chromium may keep what is typed, since its settings could not be changed: ${String(error)}`),
    );
    const command = await findChromium();
    if (!command) throw new Error('Chromium is not installed. Install the package "chromium" and start again.');

    // `detached`: Ctrl+C in a terminal then reaches only this process, which ends the browser in an orderly way.
    const child = spawn(command, ['--remote-debugging-pipe', `--user-data-dir=${options.profile}`, ...options.flags], {
      detached: true,
      env: { ...process.env, BREAKPAD_DUMP_LOCATION: crashReportsIn(options.profile) },
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    });
    const lastWords = collectLastWords(child);
    const exited = new Promise<BrowserExit>((resolve) => {
      child.once('exit', (code, signal) => resolve({ code, signal }));
      child.once('error', () => resolve({ code: null, signal: null }));
    });
    const [, , , commands, answers] = child.stdio;
    if (!child.pid || !commands || !('write' in commands) || !answers || !('read' in answers)) {
      throw new Error(`${command} could not be started`);
    }
    const pipe = new ProtocolPipe(commands, answers);
    const browser = new BrowserProcess(pipe, exited, child.pid, options.cancelled, lastWords);
    await browser.starting(pipe.send('Browser.getVersion'));
    return browser;
  }

  /** Waits for a step of the start; fails when the browser ends, doesn't answer in time or is cancelled. */
  async starting<T>(step: Promise<T>): Promise<T> {
    try {
      return await Promise.race([step, this.exited.then(failForGood), failureOf(this.cancelled, STEP_LIMIT_MS)]);
    } catch (error) {
      this.#kill();
      throw new Error(startFailure(this.lastWords()), { cause: error });
    }
  }

  /** Ends the browser with everything that it started. */
  async end(): Promise<void> {
    // The command fails when the browser is already ending.
    this.pipe.send('Browser.close').catch(() => undefined);
    await Promise.race([this.exited, delay(END_LIMIT_MS, undefined, { ref: false })]);
    this.#kill();
    await this.exited;
  }

  #kill(): void {
    signalGroup(this.group, 'SIGKILL');
  }
}

/** Fails when the signal comes or the time is up, whichever is first. */
function failureOf(signal: AbortSignal, limitMs: number): Promise<never> {
  const either = AbortSignal.any([signal, AbortSignal.timeout(limitMs)]);
  return new Promise((_, reject) => {
    const fail = (): void => reject(new Error('No answer in time', { cause: either.reason }));
    if (either.aborted) fail();
    else either.addEventListener('abort', fail);
  });
}

function failForGood(): never {
  throw new Error('The browser has ended');
}

/**
 * Ends a browser that a killed process has left running, since Chromium would hand the new start over to it. Also
 * removes that browser's lock: if this computer had another name then, Chromium would ask the person about it.
 */
async function clearLeftovers(profile: string): Promise<void> {
  const lock = join(profile, 'SingletonLock');
  const holder = Number(/-(\d+)$/.exec(await readlink(lock).catch(() => ''))?.[1]);
  const commandLine = (): Promise<string> => readFile(`/proc/${holder}/cmdline`, 'utf8').catch(() => '');
  while (holder && (await commandLine()).split('\0').includes(`--user-data-dir=${profile}`)) {
    signalGroup(holder, 'SIGKILL');
    await delay(10);
  }
  await rm(lock, { force: true });
}

/** Collects the end of the browser's error output, for the message of a failed start. */
function collectLastWords(child: ChildProcess): () => string {
  let text = '';
  child.stderr?.on('data', (chunk: Buffer) => {
    text = (text + chunk.toString('utf8')).slice(-2_000);
  });
  return () => text;
}

function startFailure(lastWords: string): string {
  if (/missing x server|\$DISPLAY|ozone_platform/i.test(lastWords)) {
    return 'Chromium found no display to open its window on.';
  }
  return (
    'Chromium started but could not be reached. If this computer is managed, its policies ' +
    '"DeveloperToolsAvailability" and "RemoteDebuggingAllowed" must allow remote debugging. ' +
    `Its last words were: ${lastWords.trim() || '(none)'}`
  );
}
