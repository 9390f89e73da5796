/*
 * Puts a step's output, or the inputs of a merge, before a person through the request's
 * reviewCallback and applies the answer to the run's trackers. Both entry points return at once
 * when there is no callback or the step is not one to pause at. Otherwise askPerson emits the
 * pause, waits for the decision and throws on a cancel, so a cancelled review changes no tracker
 * and deletes nothing. After a final step, the review also does the saving that keepDocuments left
 * to it.
 */
import type { ReviewOutputFile, ReviewType } from '@orvend/core-utils';
import { reviewsMergeOrder, RunEventType } from '@orvend/core-utils';
import { completeFile } from './completions';
import type { ReviewCallback } from './contract';
import { CANCELLED_MESSAGE } from './failures';
import type { FileTracker } from './file-tracker';
import type { MergeInput } from './merge-inputs';
import type { Run, RunStep } from './run';
import { pausesAfter } from './run';
import { attempt } from './step-attempt';
import { saveResults } from './step-results';

/** Lets a person look at what a step made, and take files out, before the run goes on. */
export async function reviewStep(run: Run, step: RunStep, files: readonly FileTracker[]): Promise<void> {
  const { reviewCallback } = run.request;
  if (!reviewCallback || !pausesAfter(run, step)) return;
  // Failed and excluded documents are not offered, nor are those with an empty lastProduced, as
  // after a skipped step.
  const reviewed = files.filter(
    ({ state, lastProduced }) => (state === 'live' || state === 'ended') && lastProduced.length > 0,
  );
  if (reviewed.length === 0) return;
  const offered = reviewed
    .flatMap(({ lastProduced }) => lastProduced)
    .map(async ({ path, name }) => ({
      filePath: path,
      fileName: name,
      sizeBytes: (await run.files.sizeOf(path)) || 0,
    }));
  const { excludedPaths } = await askPerson(run, step, reviewCallback, await Promise.all(offered));
  for (const file of reviewed) await takeOut(run, file, excludedPaths);

  if (!step.isFinal) return;
  // The states are read after takeOut, so a document that has lost all its files is not saved. One
  // that is 'ended' has its results in place already.
  for (const file of reviewed.filter(({ state }) => state === 'live')) {
    await attempt(run, step, file, async () => {
      await saveResults(run, file, file.lastProduced);
      // No report here, because the step has sent its STEP_COMPLETED before; a save that fails
      // still emits STEP_FAILED.
      return undefined;
    });
  }
}

async function takeOut(run: Run, file: FileTracker, excludedPaths: readonly string[]): Promise<void> {
  // Paths that this document didn't produce are ignored. With parts p1, p2, p3 and an answer of p2
  // and x, only p2 goes and the state stays; an answer with all three makes it 'excluded'.
  const removed = file.lastProduced.map(({ path }) => path).filter((path) => excludedPaths.includes(path));
  if (removed.length === 0) return;
  // A file that can't be deleted stays on the disk, but is not among the results.
  await Promise.allSettled(removed.map(async (path) => run.host.fileDelete?.(path)));
  file.outputPaths = file.outputPaths.filter((path) => !removed.includes(path));
  file.lastProduced = file.lastProduced.filter(({ path }) => !removed.includes(path));
  if (file.lastProduced.length === 0) file.state = 'excluded';
}

/** Lets a person choose what is merged, and in which order. */
export async function reviewMergeOrder(run: Run, step: RunStep, inputs: readonly MergeInput[]): Promise<MergeInput[]> {
  const { reviewCallback } = run.request;
  if (!reviewCallback || !reviewsMergeOrder(step)) return [...inputs];
  const offered = inputs.map(({ path, name, size }) => ({ filePath: path, fileName: name, sizeBytes: size || 0 }));
  const { excludedPaths, orderedPaths } = await askPerson(run, step, reviewCallback, offered, 'mergeOrder');
  for (const { file, path } of inputs) {
    if (!excludedPaths.includes(path)) continue;
    file.state = 'excluded';
    completeFile(run, file);
  }

  // The state belongs to the file, so one excluded input takes out every input of the same file.
  const left = inputs.filter(({ file }) => file.state === 'live');
  // Repeated paths count once and unknown ones match nothing. For inputs a, b, c with c excluded
  // and an order of b, b, x, ordered is [b], forgotten is [a] and the result is [b, a].
  const ordered = [...new Set(orderedPaths)].flatMap((path) => left.filter((input) => input.path === path));
  const forgotten = left.filter((input) => !ordered.includes(input));
  // Without a usable order everything is "forgotten" and simply keeps its input order, which needs
  // no message.
  if (ordered.length > 0 && forgotten.length > 0) {
    const message = `Merge order review: ${forgotten.length} file(s) not in the provided order were appended to avoid dropping them.`;
    run.emit({ type: RunEventType.RUN_LOG, message });
  }
  return [...ordered, ...forgotten];
}

/** Ends the run when the person, or whoever stops it meanwhile, wants no more of it. */
async function askPerson(
  run: Run,
  step: RunStep,
  ask: ReviewCallback,
  outputFiles: readonly ReviewOutputFile[],
  reviewType?: ReviewType,
): Promise<{ readonly excludedPaths: readonly string[]; readonly orderedPaths: readonly string[] }> {
  const fields = { stepIndex: step.index, stepName: step.block.name };
  run.emit({
    type: RunEventType.REVIEW_PAUSED,
    ...fields,
    blockId: step.block.id,
    outputFiles,
    ...(reviewType && { reviewType }),
  });
  const decision = await ask({ ...fields, outputFiles });
  const excludedPaths = [...new Set(decision.excludedPaths)];
  // A stop during the wait outweighs whatever the person chose.
  const action = run.stop.isStopped() ? 'cancel' : decision.action;
  run.emit({ type: RunEventType.REVIEW_RESUMED, stepIndex: step.index, action, excludedPaths });
  if (action === 'cancel') throw new Error(CANCELLED_MESSAGE);
  return { excludedPaths, orderedPaths: decision.orderedPaths ?? [] };
}
