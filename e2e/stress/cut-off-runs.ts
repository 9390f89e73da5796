/*
 * Ends the application by kill, quit and crash partway through a run, for a workflow with one
 * result pattern and for one with two. Each combination gets its own home folder and window, so no
 * state carries over between them, while the services are shared.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { startServices } from '../app/application';
import { cutOffRun } from '../runs/cut-off-run';
import { buildRunApplication, RunWindow } from '../runs/run-window';

const TURN = { steps: [{ block: 'flatten-pdf' }, { block: 'rotate-pdf' }], results: ['*.pdf'] };
const SPLIT = {
  steps: [{ block: 'split-pdf', values: { pageIndices: '0|1' } }],
  results: ['*_part1.pdf', '*_part2.pdf'],
};

/** Requires a built application. `node e2e/run.mjs stress/cut-off-runs [documents] [times]` */
export async function main(documents = '300', times = '1'): Promise<void> {
  const program = buildRunApplication();
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    const services = await startServices();
    try {
      for (let turn = 0; turn < Number(times); turn++) {
        for (const end of ['kill', 'quit', 'crash'] as const) {
          for (const run of [TURN, SPLIT]) {
            const home = mkdtempSync(join(tmpdir(), 'cut-off-'));
            const window = new RunWindow(home, program);
            await window.open({ signedIn: false });
            // Spreads the cuts evenly and keeps them off both ends of the run. With 300 documents,
            // a single turn cuts at 100 (1/3), and three turns cut at 60, 120 and 180 (1/5, 2/5,
            // 3/5).
            const cutAt = Math.floor(((1 + turn) / (2 + Number(times))) * Number(documents));
            const found = await cutOffRun(window, home, end, { ...run, documents: Number(documents), cutAt });
            console.log(`${end} with ${found} results of ${documents} documents: each once`);
            await window.close();
            rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
          }
        }
      }
    } finally {
      await services.stop();
    }
  });
}
