import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { errors } from 'playwright-core';
import type { Page } from 'playwright-core';
import { connectControl } from '../../platform/cloud';
import type { RunHistoryEntry } from '../../libs/core/utils';
import { readDeployment } from '../../scripts/deployment.mjs';
import { Application } from '../app/application';
import type { Panel } from '../app/panel';
import { isRunning, processTree } from '../app/processes';
import type { UsedHome } from './used-home';

const ana = { name: 'Ana Costa', email: 'ana.costa@example.com' };
const { issuer } = readDeployment('local') as { issuer: string };
const SLEEP_MS = 21_000;

/** Begins a disturbance, and returns a function that ends it. */
export type Disturbance = () => Promise<() => Promise<unknown>>;

/** A person's computer with its watched folders, and everything that can disturb the application. */
export class Computer {
  readonly application: Application;
  readonly documents: readonly string[];
  readonly results: readonly string[];
  /** Why files have failed, by file name. */
  readonly failures = new Map<string, string>();
  /** When each launch first drew its window, by the id of its main process. */
  readonly paintedAt = new Map<number, number>();
  readonly #cloud = connectControl(issuer);
  #page: Page | undefined;

  constructor(
    home: string,
    private readonly panel: Panel,
    { documents, results }: Pick<UsedHome, 'documents' | 'results'>,
    env: NodeJS.ProcessEnv = {},
  ) {
    this.application = new Application(home, { env });
    this.documents = documents;
    this.results = results;
  }

  get page(): Page {
    if (!this.#page) throw new Error('The window is closed');
    return this.#page;
  }

  async start(): Promise<void> {
    this.#page = await this.application.open();
    await this.#page.getByRole('link', { name: 'History', exact: true }).waitFor();
    this.paintedAt.set(this.application.pid, await this.#page.evaluate(whenPainted));
  }

  async signIn(): Promise<void> {
    const signingIn = this.#ask('auth:login');
    await this.application.signInWithBrowser(ana);
    await signingIn;
  }

  /** Answers the application's question whether to run files that arrived while it was closed. */
  async runWhatArrived(): Promise<void> {
    // After a crash the application has opened a new page.
    if (this.#page?.isClosed()) this.#page = await this.application.findPage();
    const button = this.#page?.getByRole('button', { name: 'Run them', exact: true });
    if (await button?.isVisible()) await button?.click();
  }

  async runByHand(workflow: string): Promise<void> {
    await this.page.getByRole('link', { name: 'Workflows', exact: true }).click();
    await this.page.getByText(workflow, { exact: true }).click();
    await this.page.getByRole('button', { name: 'Run workflow' }).click();
  }

  /** Opens a random run that needs attention, and runs its remaining documents. */
  async runTheRest(): Promise<void> {
    await this.page.getByRole('link', { name: 'History', exact: true }).click();
    const tab = this.page.getByRole('tab', { name: /^Needs attention/ });
    if (!(await tab.isVisible())) return;
    await tab.click();
    const runs = await this.page.getByRole('button', { name: /^Open run of/ }).all();
    const run = runs[Math.floor(Math.random() * runs.length)];
    if (!run) return;
    const retry = this.page.getByRole('button', { name: /^(Run again for|Run the other|Retry th)/ });
    try {
      await run.click({ timeout: 5_000 });
      await retry.first().click({ timeout: 5_000 });
    } catch (error) {
      // The run's documents may have started again by themselves meanwhile, which takes the row or the button away.
      if (!(error instanceof errors.TimeoutError)) throw error;
    }
  }

  /** Disturbances by name. The two that interrupt a run for no good reason don't directly follow each other. */
  readonly disturbances: Readonly<Record<string, Disturbance>> = {
    killed: async () => {
      await this.application.kill();
      return () => this.start();
    },
    quit: async () => {
      await this.end();
      return () => this.start();
    },
    'signed out': async () => {
      await this.#ask('auth:logout');
      return () => this.signIn();
    },
    offline: async () => {
      await this.#cloud.misbehave('all', { kind: 'hang-up' });
      return () => this.#cloud.behave();
    },
    crashed: async () => {
      await this.crashPage();
      return () => Promise.resolve();
    },
    paused: async () => {
      await this.panel.choose('Pause folder watching');
      return () => this.panel.choose('Resume folder watching');
    },
  };

  /** Stops all processes, like a computer that sleeps. Long enough for the application to notice the gap in time. */
  readonly asleep: Disturbance = async () => {
    const processes = processTree(this.application.pid);
    for (const pid of processes) process.kill(pid, 'SIGSTOP');
    await wait(SLEEP_MS);
    return () => {
      for (const pid of processes.filter(isRunning)) process.kill(pid, 'SIGCONT');
      return Promise.resolve();
    };
  };

  /** Crashes only the page, which the main process then loads again. */
  async crashPage(): Promise<void> {
    const browser = await this.#page?.context().newCDPSession(this.#page);
    // The crashed page can't answer this request.
    browser?.send('Page.crash').catch(() => undefined);
    await wait(500);
    this.#page = await this.application.findPage();
    await this.#page.getByRole('link', { name: 'History', exact: true }).waitFor();
  }

  async end(): Promise<void> {
    await this.application.quit();
  }

  /** The entries in History as they are stored, newest first. */
  get rows(): readonly RunHistoryEntry[] {
    const { runHistory } = JSON.parse(readFileSync(this.#settingsFile, 'utf8')) as { runHistory?: RunHistoryEntry[] };
    return runHistory ?? [];
  }

  /** Only the newest entries list their files, so the reasons have to be collected during the test. */
  noteFailures(): void {
    for (const { fileName, outcome, failure } of this.rows.flatMap(({ fileResults = [] }) => fileResults)) {
      if (outcome !== 'saved') this.failures.set(fileName, failure?.reasonId ?? outcome);
    }
  }

  get #settingsFile(): string {
    return join(this.application.dataFolder, 'settings.json');
  }

  async #ask(kind: string): Promise<void> {
    await this.#page?.evaluate((wanted) => {
      const { orvendAPI } = window as unknown as { orvendAPI: { invoke(kind: string): Promise<unknown> } };
      return orvendAPI.invoke(wanted);
    }, kind);
  }
}

/** When the page first drew its content. The browser keeps this, so it can be asked at any time. */
export const whenPainted = (): Promise<number> =>
  new Promise((resolve) => {
    new PerformanceObserver((list) => {
      resolve(performance.timeOrigin + (list.getEntries().at(-1)?.startTime ?? 0));
    }).observe({ type: 'largest-contentful-paint', buffered: true });
  });
