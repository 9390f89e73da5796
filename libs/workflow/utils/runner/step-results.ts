import { fileNameOf, StepFailureKind } from '@orvend/core-utils';
import { methodOf } from '../local-engine/step-method';
import { voidsFoundBoxes } from '../validation/redact-source';
import { StepFailureError } from './failures';
import type { FileTracker } from './file-tracker';
import type { WorkFiles } from './local-call';
import { getFileName, joinPath } from './paths';
import { getOutputExtension } from './request';
import type { FinishedFile } from './results-folder';
import type { Run, RunStep } from './run';
import { pausesAfter } from './run';

/**
 * Makes what a step wrote the run's result, or what the next step reads; answers the size of a single document. The
 * files before it go, unless they are somebody's own.
 */
export async function keepDocuments(
  run: Run,
  step: RunStep,
  file: FileTracker,
  { folder, paths }: WorkFiles,
): Promise<number | null> {
  const [path, ...others] = paths;
  if (path === undefined) {
    throw new StepFailureError(StepFailureKind.LOCAL_NO_OUTPUT, 'Local execution produced no output file.');
  }
  const extension = getOutputExtension(step);
  if (methodOf(step) === 'split' || others.length > 0) {
    const parts = paths.map((part, i) => ({
      path: part,
      name: fileNameOf(file.originalName, `_part${i + 1}.${extension}`),
    }));
    await saveResults(run, file, parts, folder);
    return null;
  }

  const document = { path, name: fileNameOf(file.originalName, `.${extension}`) };
  const size = await run.files.sizeOf(path);
  if (step.isFinal && !pausesAfter(run, step)) await saveResults(run, file, [document], folder);
  else await handOn(run, file, document, folder);
  if (voidsFoundBoxes(step)) file.outdateSearch();
  return size || null;
}

/** Ends the document's way: its files stand in the results folder, all or none. */
export async function saveResults(
  run: Run,
  file: FileTracker,
  results: readonly FinishedFile[],
  folder?: string,
): Promise<void> {
  const paths = await run.results.placeAll(results, file.sources).catch((error: unknown) => {
    // Results that a full disk has no room for would pile up in the temporary folder.
    run.work.remove(folder);
    throw error;
  });
  file.outputPaths = paths;
  file.lastProduced = paths.map((path) => ({ path, name: getFileName(path) }));
  file.state = 'ended';
  run.work.remove(file.workFolder);
  run.work.remove(folder);
  file.workFolder = undefined;
}

async function handOn(run: Run, file: FileTracker, { path, name }: FinishedFile, folder: string): Promise<void> {
  let current = path;
  // People may see this name at a review. Where disks ignore letter case, one that differs in nothing else is taken.
  if (getFileName(path).toLowerCase() !== getFileName(name).toLowerCase()) {
    current = joinPath(folder, name);
    await run.files.move(path, current);
  }
  const former = file.workFolder;
  file.currentPath = current;
  file.workFolder = folder;
  file.lastProduced = [{ path: current, name }];
  run.work.remove(former);
}

/** A copy of the unchanged document is the result: the file may be somebody's own, or serve other documents too. */
export async function keepUnchanged(run: Run, step: RunStep, file: FileTracker): Promise<void> {
  if (!step.isFinal) return;
  const folder = run.work.for(file.index, step.index);
  const copy = joinPath(folder, getFileName(file.currentPath));
  await run.files.copy(file.currentPath, copy);
  await keepDocuments(run, step, file, { folder, paths: [copy] });
}

/** Saves what a step read out of a document. */
export async function saveData(run: Run, step: RunStep, file: FileTracker, data: unknown): Promise<void> {
  if (typeof data !== 'object' || data === null) {
    throw new StepFailureError(StepFailureKind.CLOUD_RESPONSE, 'The answer holds no data.');
  }
  const folder = run.work.for(file.index, step.index);
  const path = joinPath(folder, 'data.json');
  await run.stop.during(() => run.host.fileWrite(path, JSON.stringify(data, null, 2)));
  const name = fileNameOf(file.originalName, `_${step.block.method.replaceAll('-', '_')}.json`);
  await saveResults(run, file, [{ path, name }], folder);
  // Data is no document that a later review could offer.
  file.lastProduced = [];
}
