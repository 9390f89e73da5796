import { getFileName } from '../constants/path-names';
import type { RunEvent } from '../models/run-event';
import type { RunUnfinishedFiles } from '../models/run-history';
import type { DataRowsLeft } from './data-rows';
import { readDataRows } from './data-rows';
import { RunDigest } from './run-digest';
import type { RunDocuments } from './run-documents';
import { isSkipReason } from './run-reasons';

/** What a run has left to do. */
export interface RunLeftovers {
  /** Full paths of whatever failed or was never reached, in source order. Running the others again would only repeat what happened. */
  readonly files: readonly string[];
  /** The rows of a data file whose documents the run didn't come through with. */
  readonly dataRows: DataRowsLeft | undefined;
  /** The names of the documents that only have a result in the merged one. */
  readonly merged: readonly string[];
}

/** `asked` are the data rows that the run was to take, if not all. */
export function leftoversOf(digest: RunDigest, sourceFiles: readonly string[], asked?: DataRowsLeft): RunLeftovers {
  const documents = digest.documents.read(sourceFiles.length);
  const made = [...documents.names.keys()].filter((index) => index >= sourceFiles.length);
  const rows = made.flatMap((index, row) => (isFinished(documents, index, false) ? [] : (asked?.rows[row] ?? row)));
  const rowsLeft = rows.length > 0 ? { rows, file: digest.documents.dataFile ?? '' } : undefined;
  // The source files are needed until each row of the data file has its result.
  const hasSharedEnd = documents.hasSharedEnd && !rowsLeft;
  const isDone = sourceFiles.map((_, index) => isFinished(documents, index, hasSharedEnd));
  return {
    files: sourceFiles.filter((_, index) => !isDone[index]),
    dataRows: made.length > 0 ? rowsLeft : asked,
    merged: hasSharedEnd
      ? sourceFiles.filter((_, index) => isDone[index] && !documents.completions.has(index)).map(getFileName)
      : [],
  };
}

/** The names of the files that a run has left. */
export function unfinishedRunFileNames(events: Iterable<RunEvent>, sourceFiles: readonly string[]): string[] {
  return leftoversOf(RunDigest.of(events), sourceFiles).files.map(getFileName);
}

/** The sources of a merge have no end of their own: that of the merged document counts for them. */
function isFinished({ completions, failures }: RunDocuments, index: number, hasSharedEnd: boolean): boolean {
  const completion = completions.get(index);
  if (completion && (completion.success || completion.excluded || completion.skipped)) return true;
  const failure = failures.get(index);
  return failure ? isSkipReason(failure.reasonId) : !completion && hasSharedEnd;
}

export function unfinishedFilesFrom(
  fileNames: readonly string[],
  dataRows?: DataRowsLeft,
  merged: readonly string[] = [],
): RunUnfinishedFiles {
  return {
    fileNames,
    count: dataRows?.rows.length ?? fileNames.length,
    ...(dataRows && { dataRows }),
    ...(merged.length > 0 && { merged }),
  };
}

/** Repairs a stored set. Null means that nothing was recorded, never that nothing is left to run. */
export function readUnfinishedFiles(stored: unknown): RunUnfinishedFiles | null {
  if (typeof stored !== 'object' || stored === null || !('fileNames' in stored) || !Array.isArray(stored.fileNames)) {
    return null;
  }
  const isName = (name: unknown): name is string => typeof name === 'string';
  const fileNames = stored.fileNames.filter(isName);
  const dataRows = 'dataRows' in stored ? readDataRows(stored.dataRows) : undefined;
  const count = 'count' in stored && Number.isFinite(stored.count) ? Math.floor(Number(stored.count)) : 0;
  return {
    ...stored,
    fileNames,
    count: Math.max(count, dataRows?.rows.length || fileNames.length),
    ...('dataRows' in stored && { dataRows }),
    ...('merged' in stored && { merged: Array.isArray(stored.merged) ? stored.merged.filter(isName) : [] }),
  };
}
