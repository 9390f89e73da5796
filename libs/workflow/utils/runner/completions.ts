import { RunEventType } from '@orvend/core-utils';
import type { FileTracker } from './file-tracker';
import type { Run } from './run';

export type FileOutcome = 'succeeded' | 'failed' | 'excluded' | 'skipped';

/** How many documents came through in which way; none counts twice. */
export type RunTallies = Record<FileOutcome, number>;
export const NO_FILES: Readonly<RunTallies> = { succeeded: 0, failed: 0, excluded: 0, skipped: 0 };

export function outcomeOf(file: FileTracker): FileOutcome {
  if (file.state === 'failed' || file.state === 'excluded') return file.state;
  if (file.outputPaths.length === 0) return 'skipped';
  // Recorded as failed, and shown as information later on, by its reason.
  return file.leftUnredacted ? 'failed' : 'succeeded';
}

/** The last word on a document. */
export function completeFile(run: Run, file: FileTracker): FileOutcome {
  const outcome = outcomeOf(file);
  run.emit({
    type: RunEventType.FILE_COMPLETED,
    fileIndex: file.index,
    fileName: file.fileName,
    success: outcome === 'succeeded' || outcome === 'excluded',
    outputPaths: file.outputPaths,
    excluded: outcome === 'excluded',
    ...(outcome === 'skipped' && { skipped: true, skipReason: file.skipReason ?? 'No step produced an output file' }),
  });
  return outcome;
}

/** Has the last word on the documents; in a stopped run, those that hadn't ended have no result or reason to tell. */
export function completeFiles(run: Run, files: readonly FileTracker[], wasStopped: boolean): RunTallies {
  const tallies = { ...NO_FILES };
  for (const file of files) if (!wasStopped || file.state !== 'live') tallies[completeFile(run, file)]++;
  return tallies;
}
