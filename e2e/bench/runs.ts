import { execFile } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { startServices } from '../app/application';
import { letter } from '../runs/documents';
import { PageWatch } from '../runs/page-watch';
import type { PageCosts } from '../runs/page-watch';
import { buildRunApplication, RunWindow } from '../runs/run-window';

const STEPS = [{ block: 'rotate-pdf' }, { block: 'flatten-pdf' }];
/** A shell script that does the same two steps with qpdf. */
const LOOP =
  'for file in "$1"/*.pdf; do qpdf "$file" --rotate=+90 "$2/step.pdf" && ' +
  'qpdf "$2/step.pdf" --generate-appearances --flatten-annotations=all "$2/${file##*/}"; done';

/**
 * Measures whole runs of two local steps over small PDFs. Compares them with a shell loop over `qpdf`, a large folder
 * with a small one, and measures the load on the page. `node e2e/run.mjs bench/runs [files in the largest folder]`
 */
export async function main(largest = '1000'): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'bench-runs-'));
  const program = buildRunApplication();
  try {
    await withSessionServices(async (env: NodeJS.ProcessEnv) => {
      Object.assign(process.env, env);
      // Without the services, unsent usage events would pile up.
      const services = await startServices();
      const window = new RunWindow(home, program);
      try {
        await window.open({ signedIn: false });
        if ((await new RunBench(window, home).measure(Number(largest))) > 0) process.exitCode = 1;
      } finally {
        await window.close();
        await services.stop();
      }
    });
  } finally {
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }
}

class RunBench {
  constructor(
    private readonly window: RunWindow,
    private readonly home: string,
  ) {}

  /** Returns the number of exceeded limits. */
  async measure(largest: number): Promise<number> {
    // The first operation starts the engine, which must not be measured.
    await this.#run(10, 'warm');
    const small = await this.#run(100);
    const usual = await this.#run(1000);
    const loop = await this.#loop(1000);
    const large = largest > 1000 ? await this.#run(largest) : usual;
    const { longestWaitMs, firstStepMs, secondStepMs } = await this.#watch(largest);
    const results: [string, number, number][] = [
      [`Of the time of a shell loop over qpdf (${loop.toFixed(1)} ms for each file)`, usual / loop, 0.5],
      [`Each of ${largest} files against each of 100 (${small.toFixed(1)} ms)`, large / small, 1.3],
      ['The page’s work for a document late in a run against one early on', secondStepMs / firstStepMs, 1.3],
      ['Longest wait of the page in ms', longestWaitMs, 100],
    ];
    for (const [what, value, limit] of results) {
      console.log(`${value.toFixed(2).padStart(7)}  ${what}; limit ${limit}${value > limit ? '  missed' : ''}`);
    }
    return results.filter(([, value, limit]) => value > limit).length;
  }

  /** Returns the milliseconds per file. */
  async #run(count: number, name = `${count} files`): Promise<number> {
    const order = await this.#order(count, name);
    return timeOf(count, async () => {
      const { documents } = await this.window.run(order);
      const saved = documents.filter(({ outcome }) => outcome === 'succeeded').length;
      if (saved !== count) throw new Error(`${saved} of ${count} documents were saved`);
    });
  }

  /** Measures the load on the page while the builder shows the run's progress. */
  async #watch(count: number): Promise<PageCosts> {
    const steps = [...STEPS.slice(0, 1), ...STEPS];
    const order = { ...(await this.#order(count, 'watched')), steps };
    await this.window.show(order);
    return new PageWatch(this.window.page).during(order.workflowId, count, () => this.window.runWithoutReport(order));
  }

  async #loop(count: number): Promise<number> {
    const { sourceFolder, destFolder } = await this.#order(count, 'loop');
    return timeOf(count, async () => {
      await promisify(execFile)('sh', ['-c', LOOP, 'sh', sourceFolder, destFolder]);
    });
  }

  async #order(count: number, workflowId: string) {
    const sourceFolder = join(this.home, workflowId);
    const destFolder = join(this.home, `${workflowId} results`);
    mkdirSync(sourceFolder);
    mkdirSync(destFolder);
    const first = join(sourceFolder, '0.pdf');
    writeFileSync(first, await letter('small'));
    for (let index = 1; index < count; index++) copyFileSync(first, join(sourceFolder, `${index}.pdf`));
    return { workflowId, steps: STEPS, sourceFolder, destFolder, mode: 'local' } as const;
  }
}

async function timeOf(count: number, action: () => Promise<void>): Promise<number> {
  const start = performance.now();
  await action();
  return (performance.now() - start) / count;
}
