import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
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

/** Lasts until the function that it answers is called. */
export type Disturbance = () => Promise<() => Promise<unknown>>;

/** A person's computer with its watched folders, and everything that can happen to it. */
export class Computer {
  readonly application: Application;
  readonly documents: readonly string[];
  readonly results: readonly string[];
  /** By the file's name. */
  readonly failures = new Map<string, string>();
  /** When each launch had painted its window, by the main process's id. */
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

  /** After a start with many new files the person is asked. */
  async runWhatArrived(): Promise<void> {
    // A browser that ended by itself has been replaced.
    if (this.#page?.isClosed()) this.#page = await this.application.findPage();
    const button = this.#page?.getByRole('button', { name: 'Run them', exact: true });
    if (await button?.isVisible()) await button?.click();
  }

  async runByHand(workflow: string): Promise<void> {
    await this.page.getByRole('link', { name: 'Workflows', exact: true }).click();
    await this.page.getByText(workflow, { exact: true }).click();
    await this.page.getByRole('button', { name: 'Run workflow' }).click();
  }

  /** Has a run finished that History says needs attention; nothing happens while its workflow has another one. */
  async runTheRest(): Promise<void> {
    await this.page.getByRole('link', { name: 'History', exact: true }).click();
    const tab = this.page.getByRole('tab', { name: /^Needs attention/ });
    if (!(await tab.isVisible())) return;
    await tab.click();
    const runs = await this.page.getByRole('button', { name: /^Open run of/ }).all();
    const run = runs[Math.floor(Math.random() * runs.length)];
    if (!run) return;
    await run.click();
    const retry = this.page.getByRole('button', { name: /^(Run again for|Run the other|Retry th)/ });
    await retry.first().click();
  }

  /** Each lasts until its second part is called. The two that cut a run off for no good reason are far apart. */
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

  /** Long enough for the application to notice afterwards that the clock has moved on. */
  readonly asleep: Disturbance = async () => {
    const processes = processTree(this.application.pid);
    for (const pid of processes) process.kill(pid, 'SIGSTOP');
    await wait(SLEEP_MS);
    return () => {
      for (const pid of processes.filter(isRunning)) process.kill(pid, 'SIGCONT');
      return Promise.resolve();
    };
  };

  /** Only the page; the main process then loads it anew. */
  async crashPage(): Promise<void> {
    const browser = await this.#page?.context().newCDPSession(this.#page);
    // Nobody is left to answer.
    browser?.send('Page.crash').catch(() => undefined);
    await wait(500);
    this.#page = await this.application.findPage();
    await this.#page.getByRole('link', { name: 'History', exact: true }).waitFor();
  }

  async end(): Promise<void> {
    await this.application.quit();
  }

  /** The rows of History, newest first, as they are on the disk. */
  get rows(): readonly RunHistoryEntry[] {
    const { runHistory } = JSON.parse(readFileSync(this.#settingsFile, 'utf8')) as { runHistory?: RunHistoryEntry[] };
    return runHistory ?? [];
  }

  /** Only the newest rows say what became of each file, so they have to be looked at all the time. */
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

/** The browser keeps what it has seen for whoever asks late. */
export const whenPainted = (): Promise<number> =>
  new Promise((resolve) => {
    new PerformanceObserver((list) => {
      resolve(performance.timeOrigin + (list.getEntries().at(-1)?.startTime ?? 0));
    }).observe({ type: 'largest-contentful-paint', buffered: true });
  });
