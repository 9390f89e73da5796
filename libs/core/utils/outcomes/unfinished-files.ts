import { getFileName } from '../constants/path-names';
import type { RunEvent } from '../models/run-event';
import type { DataRowsLeft } from './data-rows';
import { readDataRows } from './data-rows';
import { RunDigest } from './run-digest';
import type { RunDocuments } from './run-documents';
import { isSkipReason } from './run-reasons';

/** The source files that a run did not come through with. */
export interface RunUnfinishedFiles {
  /** Names without folders, in source order. An old run may have lost them. */
  readonly fileNames: readonly string[];
  /** Their true number, also without the names; of documents made from data rows, if there are such. */
  readonly count: number;
  /** The files make the documents of these rows. */
  readonly dataRows?: DataRowsLeft | undefined;
  /** Documents that were merged without them, and have to run again with them for a merged one that is whole. */
  readonly merged?: readonly string[];
  /** Why the run didn't reach them: the application ended before it. */
  readonly cutOffBy?: 'quit' | 'crash';
}

/** Whatever failed or was never reached, in source order. Running the others again would only repeat what happened. */
export function unfinishedRunFileNames(events: Iterable<RunEvent>, sourceFiles: readonly string[]): string[] {
  return unfinishedFileNamesOf(RunDigest.of(events), sourceFiles);
}

export function unfinishedFileNamesOf(digest: RunDigest, sourceFiles: readonly string[]): string[] {
  const documents = readDocuments(digest, sourceFiles.length);
  return sourceFiles.flatMap((path, index) =>
    isFinished(documents, index) ? [] : (documents.names.get(index) ?? getFileName(path)),
  );
}

/** Rows of a data file whose documents the run didn't come through with. `asked` are those that it was to take, if not all. */
export function unfinishedDataRowsOf(
  digest: RunDigest,
  sourceCount: number,
  asked?: DataRowsLeft,
): DataRowsLeft | undefined {
  const documents = { ...digest.documents.read(sourceCount), hasSharedResult: false };
  const indices = [...documents.names.keys()].filter((index) => index >= sourceCount);
  if (indices.length === 0) return asked;
  const left = indices.map((index, row) => ({ index, row })).filter(({ index }) => !isFinished(documents, index));
  const rows = left.map(({ row }) => asked?.rows[row] ?? row);
  return rows.length > 0 ? { rows, file: digest.documents.dataFile ?? '' } : undefined;
}

/** The full paths of the unfinished files, for runs that start again by themselves. */
export function unfinishedFilesOf(digest: RunDigest, sourceFiles: readonly string[]): string[] {
  const documents = readDocuments(digest, sourceFiles.length);
  return sourceFiles.filter((_, index) => !isFinished(documents, index));
}

/** The names of the documents that only have a result in the merged one. */
export function mergedFileNamesOf(digest: RunDigest, sourceFiles: readonly string[]): string[] {
  const documents = readDocuments(digest, sourceFiles.length);
  if (!documents.hasSharedResult) return [];
  return sourceFiles
    .filter((_, index) => isFinished(documents, index) && !documents.completions.has(index))
    .map(getFileName);
}

function readDocuments(digest: RunDigest, sourceCount: number): RunDocuments {
  const documents = digest.documents.read(sourceCount);
  // The source files are needed until each row of the data file has its result.
  return unfinishedDataRowsOf(digest, sourceCount) ? { ...documents, hasSharedResult: false } : documents;
}

function isFinished({ completions, failures, hasSharedResult }: RunDocuments, index: number): boolean {
  const completion = completions.get(index);
  if (completion && (completion.success || completion.excluded || completion.skipped)) return true;
  const failure = failures.get(index);
  // The sources of a merge have no end of their own: the merged document's result counts for them.
  return failure ? isSkipReason(failure.reasonId) : !completion && hasSharedResult;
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
