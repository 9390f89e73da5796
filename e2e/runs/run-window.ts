import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { RunHandle, RunOrder, RunReport } from '../../apps/orvend-wizard/src/testing/run-handle';
import type { LocalEngineStatus } from '@orvend/bridge-contract';
import { version } from '../../package.json';
import { deploymentDefines } from '../../scripts/deployment.mjs';
import { localFolder, root } from '../../scripts/setup.mjs';
import { Application, eventually } from '../app/application';

type HandleWindow = Window & { orvendRuns?: RunHandle };

/** "crash" ends only the page, not the main process. */
export type CutOff = 'kill' | 'quit' | 'crash';

/** Builds the application with a page that lets tests start runs. Returns the path of the main process's script. */
export function buildRunApplication(): string {
  const folder = localFolder('run-application');
  cpSync(join(root, 'dist/host'), join(folder, 'host'), { recursive: true });
  const entry = ['--browser', 'apps/orvend-wizard/src/testing/main.ts', '--ts-config', 'e2e/runs/tsconfig.json'];
  const define = ['--define', `__API_BASE_URL__=${deploymentDefines('local')['__API_BASE_URL__']}`];
  const options = ['--no-progress', '--output-path', join(folder, 'apps/orvend-wizard'), ...define];
  execFileSync('npx', ['ng', 'build', ...entry, ...options], { cwd: root, stdio: ['ignore', 'ignore', 'inherit'] });
  return join(folder, 'host/main.js');
}

/** The application of a person who is signed in. Tests can run any workflow between any folders. */
export class RunWindow {
  readonly temporaryFolder: string;
  readonly application: Application;
  #page: Page | undefined;

  constructor(
    private readonly home: string,
    program: string,
    env: NodeJS.ProcessEnv = {},
  ) {
    this.temporaryFolder = join(home, 'tmp');
    mkdirSync(this.temporaryFolder, { recursive: true });
    this.application = new Application(home, { program, env: { TMPDIR: this.temporaryFolder, ...env } });
  }

  get page(): Page {
    if (!this.#page) throw new Error('The window is closed');
    return this.#page;
  }

  /** Without a sign-in, only local steps can run. */
  async open({ signedIn = true } = {}): Promise<void> {
    const { dataFolder } = this.application;
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
    // The page may only access folders of workflows in the list, so one of them names the whole home folder.
    const savedWorkflows = [{ id: 'home', name: 'Home', sourceFolder: this.home, stepCount: 0, lastSavedAt: '' }];
    const settings = { schemaVersion: 12, lastAppVersion: version, onboardingCompleted: true, savedWorkflows };
    writeFileSync(join(dataFolder, 'settings.json'), JSON.stringify(settings));
    await this.#connect(() => this.application.open());
    if (!signedIn) return;
    await this.page.getByRole('button', { name: 'Sign in' }).first().click();
    await this.application.signInWithBrowser({ name: 'Ana Costa', email: 'ana.costa@example.com' });
    await this.page.waitForFunction(() => (window as HandleWindow).orvendRuns!.isSignedIn());
  }

  /** Interrupts all runs, and resolves when the page has loaded again. */
  async startAgainAfter(end: CutOff): Promise<void> {
    if (end === 'crash') {
      const session = await this.page.context().newCDPSession(this.page);
      const crashed = new Promise((resolve) => this.page.once('crash', resolve));
      session.send('Page.crash').catch(() => undefined);
      await crashed;
      await this.#connect(() => this.application.findPage());
      return;
    }
    await this.application[end]();
    await this.#connect(() => this.application.open());
  }

  run(order: RunOrder): Promise<RunReport> {
    return this.page.evaluate((given) => (window as HandleWindow).orvendRuns!.run(given), order);
  }

  /** For measurements, since transferring a long report is work for the page as well. */
  runWithoutReport(order: RunOrder): Promise<void> {
    return this.page.evaluate(async (given) => {
      await (window as HandleWindow).orvendRuns!.run(given);
    }, order);
  }

  show(order: RunOrder): Promise<void> {
    return this.page.evaluate((given) => (window as HandleWindow).orvendRuns!.show(given), order);
  }

  stop(workflowId: string): Promise<void> {
    return this.page.evaluate((id) => (window as HandleWindow).orvendRuns!.stop(id), workflowId);
  }

  /** Constantly saves the list of workflows for this time, and returns how often that was. */
  saveWorkflowsFor(milliseconds: number): Promise<number> {
    return this.page.evaluate((given) => (window as HandleWindow).orvendRuns!.saveWorkflowsFor(given), milliseconds);
  }

  /** The number of operations that the engine is running or has in its queue. */
  localOperations(): Promise<number> {
    return this.page.evaluate(async () => {
      const { orvendAPI } = window as unknown as { orvendAPI: { invoke(kind: string): Promise<LocalEngineStatus> } };
      return (await orvendAPI.invoke('local:status')).queueDepth;
    });
  }

  /** Waits until the runs have deleted their temporary files, which they may do after their end. */
  async cleanedUp(): Promise<void> {
    const folder = join(this.temporaryFolder, 'ostrel-orvend');
    await eventually(() => readdirSync(folder).length === 0, 'the end of all temporary files');
  }

  async #connect(find: () => Promise<Page>): Promise<void> {
    this.#page = await find();
    await this.#page.waitForFunction(() => (window as HandleWindow).orvendRuns);
  }

  close(): Promise<void> {
    return this.application.quit();
  }
}
