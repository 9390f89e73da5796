import type { RunHistoryEntry } from '@orvend/core-utils';
import { documentCountOf } from '@orvend/core-utils';
import { describeRunBanner } from '@orvend/workflow-utils';

/** Why a run didn't come to its end, in the words that the builder has for such a run. */
export interface CutOffView {
  readonly title: string;
  readonly body: string;
}

/** Undefined for a run that wasn't cut off by the end of the application. */
export function cutOffViewOf(run: RunHistoryEntry): CutOffView | undefined {
  const { unfinishedFiles, succeeded, failed, skipped = 0, excluded = 0, fileResults } = run;
  if (!unfinishedFiles?.cutOffBy) return undefined;
  return describeRunBanner({
    summary: {
      phase: 'cancelled',
      totalFiles: documentCountOf(run),
      succeededFiles: succeeded,
      failedFiles: failed,
      skippedFiles: skipped,
      excludedFiles: excluded,
      lastRunAt: run.completedAt,
      outputFolder: run.destFolder,
    },
    singleFile: false,
    firstManualRun: false,
    ...(fileResults && { fileResults }),
    // A person who quits the application has stopped the run.
    ...(unfinishedFiles.cutOffBy === 'crash' && { stop: 'crashed' }),
  });
}
