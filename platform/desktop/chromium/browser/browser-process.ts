import type { ChildProcess } from 'node:child_process';
import { spawn } from 'node:child_process';
import { readFile, readlink, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { findChromium, signalGroup } from '../system/commands';
import { prepareProfile } from './browser-profile';
import { ProtocolPipe } from './protocol-pipe';

/** For each step of a start. */
const STEP_LIMIT_MS = 20_000;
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
    // On a full disk the window opens all the same.
    await prepareProfile(options.profile).catch(() => undefined);
    const command = await findChromium();
    if (!command) throw new Error('Chromium is not installed. Install the package "chromium" and start again.');

    // A group of its own: Ctrl+C in a terminal reaches only this process, which then ends the browser in order.
    const child = spawn(command, ['--remote-debugging-pipe', `--user-data-dir=${options.profile}`, ...options.flags], {
      detached: true,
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

  /** For each step until a page shows: the browser may end, fall silent or be given up at any of them. */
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
    // An error means that it is ending already.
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
 * After this process was killed, its browser may live for another moment, and a launch would be handed over to it. What
 * stays for good is its lock; Chromium asks the person about one that was made under another name of this computer.
 */
async function clearLeftovers(profile: string): Promise<void> {
  const lock = join(profile, 'SingletonLock');
  const holder = Number(/-(\d+)$/.exec(await readlink(lock).catch(() => ''))?.[1]);
  const commandLine = (): Promise<string> => readFile(`/proc/${holder}/cmdline`, 'utf8').catch(() => '');
  if (holder && (await commandLine()).split('\0').includes(`--user-data-dir=${profile}`)) {
    signalGroup(holder, 'SIGKILL');
    while (await commandLine()) await delay(10);
  }
  await rm(lock, { force: true });
}

/** What a failed browser said last on its error output. */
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
