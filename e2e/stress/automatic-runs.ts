import { mkdirSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { version } from '../../package.json';
import { inSlices } from '../../host/in-slices';
import { connectControl } from '../../platform/cloud';
import type { RunHistoryEntry } from '../../libs/core/utils';
import { readDeployment } from '../../scripts/deployment.mjs';
import { Application, startServices } from '../app/application';
import { Panel } from '../app/panel';
import { letter, titleOf } from '../runs/documents';
import { openPdf } from '../runs/opened-pdf';
import { OtherProgram } from '../runs/other-program';
import { withSessionServices } from '../../scripts/session-services.mjs';

const ana = { name: 'Ana Costa', email: 'ana.costa@example.com' };
const { issuer } = readDeployment('local') as { issuer: string };

interface Pace {
  /** Of the watched folder. */
  readonly debounceMs: number;
  /** Between two groups of files, at most. */
  readonly dropPauseMs: number;
  /** How long a disturbance lasts, and how long it is until the next, at most. */
  readonly disturbanceMs: number;
}

/** A busy machine takes its time for a document. */
const PATIENCE_MS = 120_000;
const REAL_PACE: Pace = { debounceMs: 3_000, dropPauseMs: 12_000, disturbanceMs: 10_000 };

/** A person's computer with one watched folder, and everything that can happen to it. */
class Computer {
  readonly documents: string;
  readonly results: string;
  readonly #application: Application;
  readonly #cloud = connectControl(issuer);
  #page: Page | undefined;

  constructor(
    home: string,
    private readonly panel: Panel,
    debounceMs: number,
  ) {
    this.#application = new Application(home);
    this.documents = join(home, 'documents');
    this.results = join(home, 'results');
    for (const folder of [this.documents, this.results, this.#application.dataFolder])
      mkdirSync(folder, { recursive: true });
    const folders = { sourceFolder: this.documents, destFolder: this.results };
    const steps = [
      { blockMethod: 'rotate', blockName: 'Rotate pages', parameterValues: { page_index: '-1', amount: '90' } },
      { blockMethod: 'set-properties', blockName: 'Set PDF properties', parameterValues: { title: 'Checked' } },
    ];
    const document = { id: 'w', name: 'W', description: '', steps, schemaVersion: 3, createdAt: '', updatedAt: '' };
    const workflow = { id: 'w', name: 'W', stepCount: 2, lastSavedAt: '', mode: 'auto', watchEnabled: true };
    const watch = { id: 'w', watchPath: this.documents, workflowId: 'w', workflowName: 'W', destPath: this.results };
    const settings = {
      schemaVersion: 12,
      lastAppVersion: version,
      onboardingCompleted: true,
      savedWorkflows: [{ ...workflow, ...folders, document }],
      watchFolders: [{ ...watch, enabled: true, debounceMs, createdAt: '', seenFiles: [] }],
    };
    writeFileSync(this.#settingsFile, JSON.stringify(settings));
  }

  async start(): Promise<void> {
    this.#page = await this.#application.open();
    await this.#page.getByRole('link', { name: 'History', exact: true }).waitFor();
  }

  async signIn(): Promise<void> {
    const signingIn = this.#ask('auth:login');
    await this.#application.signInWithBrowser(ana);
    await signingIn;
  }

  /** After a start with many new files the person is asked. */
  async runWhatArrived(): Promise<void> {
    const button = this.#page?.getByRole('button', { name: 'Run them', exact: true });
    if (await button?.isVisible()) await button?.click();
  }

  /** Each lasts until its second part is called. The two that cut a run off for no good reason are far apart. */
  readonly disturbances: Readonly<Record<string, () => Promise<() => Promise<unknown>>>> = {
    killed: async () => {
      await this.#application.kill();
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

  /** Only the page; the main process then loads it anew. */
  async crashPage(): Promise<void> {
    const browser = await this.#page?.context().newCDPSession(this.#page);
    // Nobody is left to answer.
    browser?.send('Page.crash').catch(() => undefined);
    await wait(500);
    this.#page = await this.#application.findPage();
    await this.#page.getByRole('link', { name: 'History', exact: true }).waitFor();
  }

  async end(): Promise<void> {
    await this.#application.quit();
  }

  /** The rows of History, newest first, as they are on the disk. */
  get rows(): readonly RunHistoryEntry[] {
    const { runHistory } = JSON.parse(readFileSync(this.#settingsFile, 'utf8')) as { runHistory?: RunHistoryEntry[] };
    return runHistory ?? [];
  }

  get #settingsFile(): string {
    return join(this.#application.dataFolder, 'settings.json');
  }

  async #ask(kind: string): Promise<void> {
    await this.#page?.evaluate((wanted) => {
      const { orvendAPI } = window as unknown as { orvendAPI: { invoke(kind: string): Promise<unknown> } };
      return orvendAPI.invoke(wanted);
    }, kind);
  }
}

/**
 * Has files arrive in a watched folder while the application is killed, restarted, signed out, offline and paused. In
 * the end every file must have a result or stand in a row of History; two results only if its run was cut off; and
 * another program's files in the results folder must be untouched.
 */
export async function runThroughDisturbances(count: number, pace: Pace = REAL_PACE): Promise<Record<string, number>> {
  const home = await mkdtemp(join(tmpdir(), 'automatic-runs-'));
  const services = await startServices('--control');
  const panel = await Panel.open();
  const computer = new Computer(home, panel, pace.debounceMs);
  try {
    await computer.start();
    await computer.signIn();
    const names = Array.from({ length: count }, (_, index) => `${index}.pdf`);
    const other = new OtherProgram(computer.results, names, pace.dropPauseMs);
    const isAtWork = other.work();
    const dropping = new AbortController();
    const dropped = drop(computer.documents, names, pace.dropPauseMs).finally(() => dropping.abort());
    const total: Record<string, number> = {};
    const kinds = Object.entries(computer.disturbances);
    for (let turn = Math.floor(Math.random() * kinds.length); !dropping.signal.aborted; turn++) {
      await wait(Math.random() * pace.disturbanceMs);
      const [kind, begin] = kinds[turn % kinds.length]!;
      const end = await begin();
      await wait(Math.random() * pace.disturbanceMs);
      await end();
      total[kind] = (total[kind] ?? 0) + 1;
    }
    await dropped;
    await settle(computer, names);
    const othersFiles = other.end();
    await isAtWork;
    return { ...total, ...(await expectEach(computer, names, new Set(othersFiles))) };
  } finally {
    await computer.end();
    panel.close();
    await services.stop();
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }
}

async function drop(folder: string, names: readonly string[], pauseMs: number): Promise<void> {
  for (let index = 0; index < names.length;) {
    const end = Math.min(names.length, index + 1 + Math.floor(Math.random() * names.length * 0.03));
    for (const name of names.slice(index, end)) writeFileSync(join(folder, name), await letter(name));
    index = end;
    await wait(Math.random() * pauseMs);
  }
}

/** Waits until every file has ended, or until nothing has happened for long. */
async function settle(computer: Computer, names: readonly string[]): Promise<void> {
  const isOpen = ({ attempt }: RunHistoryEntry) => attempt !== undefined && attempt.status !== 'didnt-run';
  let done = 0;
  for (let end = Date.now() + PATIENCE_MS; Date.now() < end;) {
    await wait(500);
    await computer.runWhatArrived();
    const { rows } = computer;
    const { length } = names.filter((name) => resultsOf(computer, name).length > 0);
    if (length > done) end = Date.now() + PATIENCE_MS;
    done = length;
    if (!rows.some(isOpen) && names.every((name) => resultsOf(computer, name).length > 0 || reasonFor(rows, name)))
      return;
  }
}

const resultsOf = ({ results }: Computer, name: string): string[] => {
  const stem = name.replace('.pdf', '');
  return readdirSync(results).filter((file) => file === name || file.startsWith(`${stem} (`));
};

/** Why History says that a file has no result. */
function reasonFor(rows: readonly RunHistoryEntry[], name: string): string | undefined {
  for (const { attempt, fileResults } of rows) {
    if (attempt?.waitingFiles.some((file) => basename(file) === name)) return attempt.reason;
    const result = fileResults?.find(({ fileName, outcome }) => fileName === name && outcome !== 'saved');
    if (result) return result.failure?.reasonId ?? result.outcome;
  }
  return undefined;
}

async function expectEach(
  computer: Computer,
  names: readonly string[],
  othersFiles: ReadonlySet<string>,
): Promise<Record<string, number>> {
  const { rows, results } = computer;
  // A run that was cut off left results, but no row that names them.
  const recorded = new Set(rows.flatMap(({ outputPaths }) => outputPaths ?? []));
  const total: Record<string, number> = {};
  const count = (what: string) => {
    total[what] = (total[what] ?? 0) + 1;
  };
  const expectOne = async (name: string) => {
    const own = resultsOf(computer, name).filter((file) => !othersFiles.has(join(results, file)));
    for (const file of own) {
      const { text, rotation, title } = await openPdf(join(results, file));
      if (!text.includes(titleOf(name)) || rotation !== 90 || title !== 'Checked') throw new Error(`${file} is wrong`);
    }
    const reason = reasonFor(rows, name);
    if (own.length === 0 && !reason) throw new Error(`${name} was forgotten`);
    const ofWholeRuns = own.filter((file) => recorded.has(join(results, file)));
    if (ofWholeRuns.length > 1) throw new Error(`${name} was run more than once: ${ofWholeRuns.join(', ')}`);
    count(own.length === 0 ? `without a result: ${reason}` : own.length > 1 ? 'with two results' : 'with a result');
  };
  for await (const some of inSlices(names, 16)) await Promise.all(some.map(expectOne));
  return total;
}

/** `node e2e/run.mjs stress/automatic-runs [files]` */
export async function main(files = '500'): Promise<void> {
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    console.log(`${files} files:`, await runThroughDisturbances(Number(files)));
  });
}
