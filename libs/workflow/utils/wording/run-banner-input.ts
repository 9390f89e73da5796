import type {
  MissingWords,
  RunAttempt,
  RunFileResult,
  RunHistoryEntry,
  RunStopId,
  RunSummary,
} from '@orvend/core-utils';
import { countRunDocuments, documentCountOf } from '@orvend/core-utils';

/** What the banner has to know of a run. */
export interface RunBannerInput {
  readonly summary: RunSummary;
  /** The run makes one merged file, and its path is known. */
  readonly singleFile: boolean;
  /** The first run by hand on this documents folder, of a workflow that isn't automatic. */
  readonly firstManualRun: boolean;
  /** The results of all documents if possible; a row in History has only a hundred. */
  readonly fileResults?: readonly RunFileResult[];
  /** Documents that were saved as they were, where the results may not tell. */
  readonly unchanged?: number;
  readonly missingWords?: readonly MissingWords[];
  /** The run didn't come to its end. */
  readonly stop?: RunStopId;
  /** Documents that it didn't come through with run once more by themselves. */
  readonly waiting?: RunAttempt;
  /** What somebody has changed since the run, in a sentence: what the documents failed for may be mended. */
  readonly changedSince?: string | undefined;
  /** The documents folder, for reasons that name it. */
  readonly sourceFolder?: string;
}

/** What there is to tell of an ended run that only History remembers. */
export function recordedRun(run: RunHistoryEntry): RunBannerInput {
  const { unfinishedFiles, succeeded, failed, skipped = 0, excluded = 0, fileResults, missingWords } = run;
  const counts = countRunDocuments(run);
  const wasStopped =
    unfinishedFiles !== undefined && (!!unfinishedFiles.cutOffBy || unfinishedFiles.count > counts.failed);
  return {
    summary: {
      phase: wasStopped ? 'cancelled' : 'failed',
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
    sourceFolder: run.sourceFolder,
    unchanged: counts.unchanged,
    ...(fileResults && { fileResults }),
    ...(missingWords && { missingWords }),
    // A person who quits the application has stopped the run.
    ...(unfinishedFiles?.cutOffBy === 'crash' && { stop: 'crashed' }),
  };
}
