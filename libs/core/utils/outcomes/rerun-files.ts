import type { RunHistoryEntry } from '../models/run-history';
import type { RunUnfinishedFiles } from './unfinished-files';
import { UNFINISHED_FILE_LIMIT } from './unfinished-files';

/**
 * A run's row without documents that it didn't come through with and that run again: each counts in one row, and none
 * reads as failed that was saved since. Nothing when the row stands for no other.
 */
export function withoutRerunFiles(run: RunHistoryEntry, fileNames: readonly string[]): RunHistoryEntry | undefined {
  const gone = new Set(fileNames);
  const { succeeded, skipped = 0, excluded = 0, fileResults = [], fileResultsOmitted } = run;
  const savedOrSkipped = succeeded + skipped + excluded;
  // A data file makes more results than there are documents.
  const filesProcessed = Math.max(run.filesProcessed - gone.size, savedOrSkipped);
  if (filesProcessed === 0) return undefined;

  const { unfinishedFiles, rerunFiles = [], ...rest } = run;
  const left = unfinishedFiles && leftOf(unfinishedFiles, gone);
  const isGone = (fileName: string) => gone.has(fileName) || unfinishedFiles?.dataRows !== undefined;
  const kept = fileResults.filter(({ fileName, outcome }) => outcome !== 'failed' || !isGone(fileName));
  const failed = run.failed - (fileResults.length - kept.length);
  const sources = kept.filter(({ fileIndex }) => fileIndex < run.filesProcessed);
  return {
    ...rest,
    filesProcessed,
    failed: Math.max(0, Math.min(failed, filesProcessed - savedOrSkipped)),
    // They count the others as well.
    stepResults: [],
    // An index past all documents says that a result was made of several.
    fileResults: kept.map((result, index) => (index < sources.length ? { ...result, fileIndex: index } : result)),
    ...(fileResultsOmitted && {
      fileResultsOmitted: Math.min(fileResultsOmitted, filesProcessed - sources.length),
    }),
    ...(left && { unfinishedFiles: left }),
    rerunFiles: [...rerunFiles, ...gone].slice(-UNFINISHED_FILE_LIMIT),
  };
}

function leftOf(unfinished: RunUnfinishedFiles, gone: ReadonlySet<string>): RunUnfinishedFiles | undefined {
  // Whoever fills the template again does so for all rows that are left.
  if (unfinished.dataRows) return undefined;
  const count = unfinished.count - gone.size;
  const fileNames = unfinished.fileNames.filter((name) => !gone.has(name));
  return count > 0 ? { ...unfinished, fileNames, count } : undefined;
}
