import type { RunHistoryEntry } from '@orvend/core-utils';
import { boundUnfinishedFiles, getFileName } from '@orvend/core-utils';

/**
 * The row of a run that was cut off, with documents that it had saved since its row was written last. `done` may name
 * others as well.
 */
export function withDocumentsDone(run: RunHistoryEntry, done: readonly string[]): RunHistoryEntry {
  const { attempt } = run;
  if (!attempt) return run;
  const saved = new Set(done);
  const waitingFiles = attempt.waitingFiles.filter((file) => !saved.has(file));
  const newlyDone = attempt.waitingFiles.length - waitingFiles.length;
  if (newlyDone === 0) return run;
  return {
    ...run,
    succeeded: run.succeeded + newlyDone,
    fileResultsOmitted: (run.fileResultsOmitted ?? 0) + newlyDone,
    // An automatic run's files are all in the list of those that wait.
    ...(run.unfinishedFiles && { unfinishedFiles: boundUnfinishedFiles(waitingFiles.map(getFileName)) }),
    attempt: { ...attempt, waitingFiles, waitingCount: attempt.waitingCount - newlyDone },
  };
}
