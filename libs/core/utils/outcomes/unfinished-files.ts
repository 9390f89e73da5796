import { getFileName } from '../constants/path-names';
import type { RunEvent } from '../models/run-event';
import { RunDigest } from './run-digest';
import type { RunDocuments } from './run-documents';
import { isSkipReason } from './run-reasons';

/** The source files that a run did not come through with. */
export interface RunUnfinishedFiles {
  /** Names without folders, in source order, at most `UNFINISHED_FILE_LIMIT`. */
  readonly fileNames: readonly string[];
  /** The true number, also when the names were capped. */
  readonly count: number;
  /** Why the run didn't reach them: the application ended before it. */
  readonly cutOffBy?: 'quit' | 'crash';
}

/** Names kept per run: the whole history is written again on every change. */
export const UNFINISHED_FILE_LIMIT = 500;

/** Whatever failed or was never reached, in source order. Running the others again would only repeat what happened. */
export function unfinishedRunFileNames(events: Iterable<RunEvent>, sourceFiles: readonly string[]): string[] {
  return unfinishedFileNamesOf(RunDigest.of(events), sourceFiles);
}

export function unfinishedFileNamesOf(digest: RunDigest, sourceFiles: readonly string[]): string[] {
  const documents = digest.documents.read(sourceFiles.length);
  return sourceFiles.flatMap((path, index) =>
    isFinished(documents, index) ? [] : (documents.names.get(index) ?? getFileName(path)),
  );
}

/** Their full paths, for runs that nobody is there to start again. */
export function unfinishedFilesOf(digest: RunDigest, sourceFiles: readonly string[]): string[] {
  const documents = digest.documents.read(sourceFiles.length);
  return sourceFiles.filter((_, index) => !isFinished(documents, index));
}

function isFinished({ completions, failures, hasSharedResult }: RunDocuments, index: number): boolean {
  const completion = completions.get(index);
  if (completion && (completion.success || completion.excluded || completion.skipped)) return true;
  const failure = failures.get(index);
  // What went into a merge doesn't end by itself.
  return failure ? isSkipReason(failure.reasonId) : !completion && hasSharedResult;
}

export function boundUnfinishedFiles(names: readonly string[]): RunUnfinishedFiles {
  return { fileNames: names.slice(0, UNFINISHED_FILE_LIMIT), count: names.length };
}

/** Repairs a stored set. Null means that nothing was recorded, never that nothing is left to run. */
export function readUnfinishedFiles(stored: unknown): RunUnfinishedFiles | null {
  if (typeof stored !== 'object' || stored === null || !('fileNames' in stored) || !Array.isArray(stored.fileNames)) {
    return null;
  }
  const fileNames = stored.fileNames
    .filter((name: unknown): name is string => typeof name === 'string')
    .slice(0, UNFINISHED_FILE_LIMIT);
  const count = 'count' in stored && Number.isFinite(stored.count) ? Math.floor(Number(stored.count)) : 0;
  return { ...stored, fileNames, count: Math.max(count, fileNames.length) };
}
