import type { RunHistoryEntry } from '../models/run-history';
import type { RunUnfinishedFiles } from '../models/run-history';

/** Names that a row keeps of documents that run again: they explain its log, of which nobody reads more. */
const MAX_RERUN_FILES = 500;

/**
 * A run's row without the documents that run again, so that each counts in one row, and none reads as failed that was
 * saved since. Undefined when no document is left.
 */
export function withoutRerunFiles(run: RunHistoryEntry, fileNames: readonly string[]): RunHistoryEntry | undefined {
  const gone = new Set(fileNames);
  // The merged document stays a result of this run.
  for (const name of run.unfinishedFiles?.merged ?? []) gone.delete(name);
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
    // The steps' counts include the documents that run again.
    stepResults: [],
    // An index past all documents says that a result was made of several.
    fileResults: kept.map((result, index) => (index < sources.length ? { ...result, fileIndex: index } : result)),
    ...(fileResultsOmitted && {
      fileResultsOmitted: Math.min(fileResultsOmitted, filesProcessed - sources.length),
    }),
    ...(left && { unfinishedFiles: left }),
    rerunFiles: [...rerunFiles, ...gone].slice(-MAX_RERUN_FILES),
  };
}

function leftOf(unfinished: RunUnfinishedFiles, gone: ReadonlySet<string>): RunUnfinishedFiles | undefined {
  // Running the template again makes the documents of all rows that were left.
  if (unfinished.dataRows) return undefined;
  const count = unfinished.count - gone.size;
  const fileNames = unfinished.fileNames.filter((name) => !gone.has(name));
  // Whoever mends the others wants them merged with these as well.
  const merged = unfinished.merged && [...unfinished.merged, ...gone];
  return count > 0 ? { ...unfinished, fileNames, count, ...(merged && { merged }) } : undefined;
}
