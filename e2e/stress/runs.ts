/*
 * Repeats runs of a mixed folder and then stops many runs, all in one window, so later runs meet
 * whatever state the earlier ones left in the application.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { startServices } from '../app/application';
import { runWhileSaving } from '../runs/run-mixed-folder';
import { buildRunApplication, RunWindow } from '../runs/run-window';
import { stopRuns } from '../runs/stop-runs';

/** Requires a built application. `node e2e/run.mjs stress/runs [runs of a mixed folder in all modes] [stopped runs]` */
export async function main(times = '5', stops = '50'): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'runs-'));
  const program = buildRunApplication();
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    const services = await startServices('--control');
    const window = new RunWindow(home, program);
    try {
      await window.open();
      for (let turn = 1; turn <= Number(times); turn++) {
        // Each turn works in a new folder, "mixed 1" to "mixed 5" by default, so results of
        // different turns can't mix.
        console.log(`Mixed folder ${turn}:`, await runWhileSaving(window, join(home, `mixed ${turn}`)));
      }
      console.log(`${stops} stops:`, await stopRuns(window, join(home, 'stopped'), Number(stops)));
    } finally {
      // The window closes first, while its services still answer and its home folder still exists.
      await window.close();
      await services.stop();
      rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
    }
  });
}
