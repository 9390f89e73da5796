import { concurrencyForFileSizes, RunEventType } from '@orvend/core-utils';
import type { FileTracker } from './file-tracker';
import { reviewStep } from './reviews';
import type { Run, RunStep } from './run';
import { runSingleStep } from './single-step';
import type { StopSignal } from './stop-signal';

/** How many files are asked for their size at a time; ten thousand at once would be too many. */
const SIZES_AT_ONCE = 16;

/** Every document takes a step before any takes the next one. Fails only when the run was stopped. */
export async function runBatchSteps(run: Run, steps: readonly RunStep[], files: readonly FileTracker[]): Promise<void> {
  if (steps.length === 0) return;
  const limit = await batchLimit(run);
  for (const step of steps) {
    run.stop.check();
    const live = files.filter(({ state }) => state === 'live');
    const fields = { stepIndex: step.index, stepName: step.block.name };
    run.emit({ type: RunEventType.BATCH_STEP_STARTED, ...fields, fileCount: live.length });
    const counts = { succeeded: 0, failed: 0, skipped: 0 };
    await runConcurrent(live, limit, run.stop, async (file) => {
      const outcome = await runSingleStep(run, step, file);
      counts[outcome]++;
    });
    run.emit({
      type: RunEventType.BATCH_STEP_COMPLETED,
      ...fields,
      succeededCount: counts.succeeded,
      failedCount: counts.failed,
      skippedCount: counts.skipped,
    });
    await reviewStep(run, step, files);
  }
}

/** Large documents go one by one, and the sources tell how large they are. */
async function batchLimit({ request, files, stop }: Run): Promise<number> {
  const requested = Math.max(1, request.concurrency ?? 1);
  if (requested === 1) return 1;
  await files.learnSizes(request.sourceFiles);
  const sizes: number[] = [];
  await runConcurrent(request.sourceFiles, SIZES_AT_ONCE, stop, async (path) => {
    sizes.push(await files.sizeOf(path));
  });
  return concurrencyForFileSizes(sizes, requested);
}

/** Takes the items in their order, at most `limit` at a time. After a failure it takes no more, and lets the others end. */
export async function runConcurrent<T>(
  items: readonly T[],
  limit: number,
  stop: StopSignal,
  work: (item: T) => Promise<void>,
): Promise<void> {
  // All workers take from the same queue.
  const queue = items.values();
  let failure: { readonly error: unknown } | undefined;
  const worker = async () => {
    for (const item of queue) {
      if (failure) return;
      try {
        stop.check();
        await work(item);
      } catch (error) {
        failure ??= { error };
      }
    }
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, worker));
  if (failure) throw failure.error;
}
