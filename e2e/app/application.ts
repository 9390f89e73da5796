import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { Page } from 'playwright-core';
import { version } from '../../package.json';
import { signInAsPerson } from '../../platform/cloud';
import type { Person } from '../../platform/cloud';
import { readDeployment } from '../../scripts/deployment.mjs';
import { startLocalServices } from '../../scripts/local-services.mjs';
import { root } from '../../scripts/setup.mjs';

const { linkScheme } = readDeployment('local') as { linkScheme: string };

/** How long tests wait for anything, since a busy machine can be slow. */
const PATIENCE_MS = 120_000;

/** Repeats `question` until it returns something. `what` describes it in the error message. */
export async function eventually<T>(question: () => T | null | undefined | false, what: string): Promise<T> {
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end;) {
    const answer = question();
    if (answer) return answer;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  throw new Error(`Waited in vain for ${what}`);
}

/** Starts the cloud services for the local build, or uses those that are already running. */
export async function startServices(...extra: string[]): Promise<{ stop(): Promise<void> }> {
  const { ORVEND_SERVICES_DATA: data } = process.env;
  const services = await startLocalServices([...(data ? ['--data', data] : []), ...extra]);
  return { stop: () => ended(services) };
}

interface ApplicationOptions {
  /** The path of the main process's script. */
  program?: string;
  env?: NodeJS.ProcessEnv;
}

/** The built application, with its own folders and a scripted browser for the sign-in. */
export class Application {
  readonly dataFolder: string;
  readonly #browserLog: string;
  readonly #env: NodeJS.ProcessEnv;
  readonly #program: string;
  #process: ChildProcess | null = null;

  constructor(
    private readonly home: string,
    { program = join(root, 'dist/host/main.js'), env = {} }: ApplicationOptions = {},
  ) {
    this.#program = program;
    this.dataFolder = join(home, 'config/Ostrel Orvend');
    this.#browserLog = join(home, 'opened-addresses');
    const browser = join(home, 'browser.sh');
    mkdirSync(home, { recursive: true });
    writeFileSync(browser, `#!/bin/sh\necho "$1" >> '${this.#browserLog}'\n`);
    chmodSync(browser, 0o755);
    this.#env = {
      ...process.env,
      XDG_CONFIG_HOME: join(home, 'config'),
      XDG_DATA_HOME: join(home, 'data'),
      BROWSER: browser,
      ORVEND_HEADLESS: '1',
      ...env,
    };
  }

  get pid(): number {
    return this.#process?.pid ?? 0;
  }

  get #portFile(): string {
    return join(this.dataFolder, 'browser/DevToolsActivePort');
  }

  /** Writes a settings file with these settings, in which the first-run setup is already done. */
  furnish(settings: object = {}): void {
    const general = { schemaVersion: 12, lastAppVersion: version, onboardingCompleted: true };
    mkdirSync(this.dataFolder, { recursive: true, mode: 0o700 });
    writeFileSync(join(this.dataFolder, 'settings.json'), JSON.stringify({ ...general, ...settings }));
  }

  /** Opens the application and returns its page. */
  async open(): Promise<Page> {
    rmSync(this.#portFile, { force: true });
    this.#process = this.#launch([], { ORVEND_DEBUGGING_PORT: '1' });
    return this.findPage();
  }

  /** Connects to the application's page. After a crash, this is a new one. */
  async findPage(): Promise<Page> {
    const port = await eventually(
      () => existsSync(this.#portFile) && readFileSync(this.#portFile, 'utf8').split('\n')[0],
      "the window's port",
    );
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
    const page = await eventually(
      () =>
        browser
          .contexts()[0]
          ?.pages()
          .find((candidate) => candidate.url().startsWith('https://')),
      "the application's page",
    );
    page.setDefaultTimeout(PATIENCE_MS);
    // Without a listener, the test library would answer the question "Leave page?" before the application can.
    page.on('dialog', () => undefined);
    return page;
  }

  /** Opens the application without its debugging port, as people do. */
  openSealed(): void {
    this.#process = this.#launch([]);
  }

  /** Starts the application a second time, as a click on its icon or on a link does. Returns the exit code. */
  startAgain(...args: string[]): Promise<number | null> {
    const again = this.#launch(args);
    return new Promise((resolve) => again.once('exit', resolve));
  }

  /** Signs in at the address that the application has opened in the browser, and passes the answer back to it. */
  async signInWithBrowser(person: Person): Promise<void> {
    const address = await eventually(
      () => existsSync(this.#browserLog) && readFileSync(this.#browserLog, 'utf8').trim().split('\n').at(-1),
      'the sign-in page',
    );
    rmSync(this.#browserLog);
    const redirect = new URL(await signInAsPerson(address, person));
    await this.startAgain(`${linkScheme}:/callback${redirect.search}`);
  }

  async quit(): Promise<void> {
    if (this.#process) await ended(this.#process);
    this.#process = null;
  }

  /** Ends the application without warning, like a crash or a power cut. */
  async kill(): Promise<void> {
    if (this.#process) await ended(this.#process, 'SIGKILL');
    this.#process = null;
  }

  #launch(args: string[], extra: NodeJS.ProcessEnv = {}): ChildProcess {
    const env = { ...this.#env, ...extra };
    return spawn(process.execPath, [this.#program, ...args], { env, stdio: 'inherit' });
  }
}

async function ended(child: ChildProcess, signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const exit = new Promise((resolve) => child.once('exit', resolve));
  child.kill(signal);
  await exit;
}
