import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { RunOrder } from '../../apps/orvend-wizard/src/testing/run-handle';
import type { RunHistoryEntry } from '../../libs/core/utils';
import { eventually } from '../app/application';
import { letter } from './documents';
import { expectEqual } from './run-mixed-folder';
import type { CutOff, RunWindow } from './run-window';

interface CutOffRun {
  readonly documents: number;
  readonly steps: RunOrder['steps'];
  /** Names of the results of one document, in which "*" stands for the document's name. */
  readonly results: readonly string[];
  /** The number of results after which the run is interrupted. */
  readonly cutAt: number;
}

/**
 * Interrupts a manual run, and then runs the documents that History reports as unfinished. Fails if the counts in
 * History differ from the results folder, or if a document doesn't have each of its results exactly once. Returns the
 * number of results at the interruption.
 */
export async function cutOffRun(window: RunWindow, folder: string, end: CutOff, run: CutOffRun): Promise<number> {
  const sourceFolder = join(folder, 'documents');
  const destFolder = join(folder, 'results');
  for (const made of [sourceFolder, destFolder]) mkdirSync(made, { recursive: true });
  const names = Array.from({ length: run.documents }, (_, index) => `Letter ${index}`);
  for (const name of names) writeFileSync(join(sourceFolder, `${name}.pdf`), await letter(name));
  const results = () => readdirSync(destFolder).filter((name) => !name.startsWith('.'));
  const workflowId = `${end} ${folder}`;
  const order: RunOrder = { workflowId, steps: run.steps, mode: 'local', sourceFolder, destFolder };

  window.run(order).catch(() => undefined);
  while (results().length < run.cutAt) await wait(1);
  await window.startAgainAfter(end);
  const row = await eventually(() => rowOf(window, workflowId), 'the row of the run that was cut off');
  const atCut = results().length;
  const saved = atCut / run.results.length;
  expectEqual(
    `History after a ${end}`,
    { documents: row.filesProcessed, saved: row.succeeded, left: row.unfinishedFiles?.count },
    { documents: run.documents, saved, left: run.documents - saved },
  );

  await window.run({ ...order, fileNames: row.unfinishedFiles?.fileNames ?? [] });
  const wanted = names.flatMap((name) => run.results.map((result) => result.replace('*', name)));
  expectEqual(`results after a ${end}`, results().sort(), wanted.sort());
  return atCut;
}

/** The run's entry in History; undefined while the run continues. */
function rowOf(window: RunWindow, workflowId: string): RunHistoryEntry | undefined {
  const settings = readFileSync(join(window.application.dataFolder, 'settings.json'), 'utf8');
  const { runHistory = [] } = JSON.parse(settings) as { runHistory?: RunHistoryEntry[] };
  return runHistory.find((row) => row.workflowId === workflowId && !row.attempt);
}
