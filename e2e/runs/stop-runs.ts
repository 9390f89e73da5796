import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { RunOrder } from '../../apps/orvend-wizard/src/testing/run-handle';
import { scannedDocument } from '../../platform/cloud/documents/testing/samples';
import { manyPages } from './documents';
import { openPdf } from './opened-pdf';
import { expectEqual } from './run-mixed-folder';
import type { RunWindow } from './run-window';

const DOCUMENTS = 8;
/** About as long as the runs would take without being stopped. */
const LATEST_STOP_MS = 4_000;

/** Workflows with slow steps, so that a run is usually stopped within a step. */
const WORKFLOWS: readonly Pick<RunOrder, 'mode' | 'steps'>[] = [
  { mode: 'local', steps: [{ block: 'flatten-pdf' }, { block: 'rotate-pdf' }] },
  { mode: 'hybrid', steps: [{ block: 'rotate-pdf' }, { block: 'ocr-pdf' }] },
];

/**
 * Stops runs at random moments. Fails if a stopped run leaves files other than the results that it has reported.
 * Returns how many runs were stopped before their end, and the longest time that stopping took: the best try counts for
 * each workflow, since a machine may be busy for a moment.
 */
export async function stopRuns(
  window: RunWindow,
  folder: string,
  times: number,
): Promise<{ stopped: number; slowestMs: number }> {
  const sourceFolder = join(folder, 'documents');
  mkdirSync(sourceFolder, { recursive: true });
  const scan = await scannedDocument([{}]);
  for (let index = 0; index < DOCUMENTS; index++) {
    writeFileSync(join(sourceFolder, `${index}.pdf`), index % 2 ? scan : await manyPages(400));
  }
  let stopped = 0;
  const quickest = new Map<unknown, number>();
  for (let turn = 0; turn < times; turn++) {
    const workflow = WORKFLOWS[turn % WORKFLOWS.length];
    const destFolder = join(folder, `results ${turn}`);
    mkdirSync(destFolder);
    const workflowId = `stopped ${turn}`;
    const running = window.run({ workflowId, sourceFolder, destFolder, ...workflow! });
    await wait(Math.random() * LATEST_STOP_MS);
    const start = performance.now();
    await window.stop(workflowId);
    const { documents, status } = await running;
    if (status === 'cancelled') {
      stopped++;
      quickest.set(workflow, Math.min(performance.now() - start, quickest.get(workflow) ?? Infinity));
    }

    await window.cleanedUp();
    expectEqual('operations at work', await window.localOperations(), 0);
    const told = documents.flatMap(({ outputPaths }) => outputPaths);
    const found = readdirSync(destFolder).map((name) => join(destFolder, name));
    expectEqual('files in the results folder', found.sort(), told.sort());
    for (const path of found) await openPdf(path);
  }
  return { stopped, slowestMs: Math.max(0, ...quickest.values()) };
}
