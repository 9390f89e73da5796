/*
 * Runs many documents through the application while runs overlap, stop, are cut off or are
 * disturbed, and checks that none is lost or done twice. The work and most checks are in the
 * imported helpers, and the tests here set the amounts and limits. The program is built once, and
 * the first four tests open windows of their own on it, while the cloud services run throughout.
 */
import { beforeAll, expect, it } from 'vitest';
import { useTempFolder } from '../../host/testing/temp-folder';
import { cutOffRun } from '../runs/cut-off-run';
import { runWhileSaving } from '../runs/run-mixed-folder';
import { buildRunApplication, RunWindow } from '../runs/run-window';
import { stopRuns } from '../runs/stop-runs';
import { runThroughDisturbances } from '../stress/automatic-runs';
import { runThroughCuts } from '../stress/each-once';
import { useServices } from './use-services';

const inHome = useTempFolder();
let program: string;
useServices('--control');
beforeAll(async () => {
  program = buildRunApplication();
});

it('ends each document of three runs at once as a result or with its reason, and replaces nothing', async () => {
  const window = new RunWindow(inHome(), program);
  try {
    // Opening is inside the `try`, so the window is closed also when it fails to open fully.
    await window.open();
    expect((await runWhileSaving(window, inHome('folder'))).results).toBe(126);
    // Generous, since the machine may be busy. Usually a run stops much faster.
    expect((await stopRuns(window, inHome('stopped'), 4)).slowestMs).toBeLessThan(3_000);
  } finally {
    await window.close();
  }
});

it.each(['kill', 'quit', 'crash'] as const)('does each document once through a %s, and counts them', async (end) => {
  const window = new RunWindow(inHome(), program);
  try {
    await window.open({ signedIn: false });
    const split = { block: 'split-pdf', values: { pageIndices: '0|1' } };
    // Splitting at pages 0 and 1 gives two results for each document, one for each pattern, so 60
    // documents make 120 results. The cut at 41 comes while work is left.
    const run = { documents: 60, steps: [split], results: ['*_part1.pdf', '*_part2.pdf'], cutAt: 41 };
    await cutOffRun(window, inHome('cut off'), end, run);
  } finally {
    await window.close();
  }
});

it('has one result for each document and counts it once, wherever runs are cut off', async () => {
  await runThroughCuts(32, 3, 1_500);
});

// The disturbances are random. A real fault appears again when the test is repeated, a delay of the machine doesn't.
it('forgets no file that arrives through kills, restarts, sign-outs, outages and pauses', { retry: 2 }, async () => {
  const pace = { debounceMs: 300, dropPauseMs: 1_000, disturbanceMs: 1_000 };
  await runThroughDisturbances(40, pace);
});
