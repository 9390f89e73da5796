/*
 * Turns the events of a run into the record that the history stores: a result per ended document,
 * counts per step, output paths and missing words. A RunDigest takes in the events first, and the
 * functions here read its documents and steps without changing them. runResultDetailOf applies the
 * limits because its result is stored, while fileResultsOf and listFileResults return every ended
 * document. Both ways build a result through fileResultOf, so they agree on names and outcomes.
 */
import { getFileName } from '../constants/path-names';
import type { FileCompletedEvent, RunEvent } from '../models/run-event';
import type {
  RunFileFailure,
  RunFileOutcome,
  RunFileResult,
  RunFileSkip,
  RunResultDetail,
} from '../models/run-history';
import type { MissingWords } from './missing-words';
import { RunDigest } from './run-digest';
import type { RunDocuments } from './run-documents';

/** What one run may add to the history, which is written again as a whole on every change. */
export const RUN_DETAIL_LIMITS = {
  MAX_FILE_RESULTS: 100,
  MAX_PATHS_PER_FILE: 5,
  MAX_RUN_PATHS: 20,
  /** In UTF-16 units. */
  MAX_ERROR_LENGTH: 300,
  /** The newest runs; older ones lose their list of files. */
  RETAINED_FILE_DETAIL_RUNS: 25,
} as const;

/**
 * Just the part of a step that isSingleFileMerge looks at; a step without a block or method is
 * allowed and matches nothing.
 */
export interface SingleFileMergeStep {
  readonly block?: { readonly method?: string };
}

export interface RunDetailContext {
  /** Paths in the order of their file indices. */
  readonly sourceFiles: readonly string[];
  /**
   * Used only to decide mergedToSingleFile.
   */
  readonly steps: readonly SingleFileMergeStep[];
}

export function buildRunResultDetail(events: Iterable<RunEvent>, context: RunDetailContext): RunResultDetail {
  return runResultDetailOf(RunDigest.of(events), context);
}

export function runResultDetailOf(digest: RunDigest, { sourceFiles, steps }: RunDetailContext): RunResultDetail {
  // The number of sources goes along because an index at or past it belongs to a document that the
  // run made, such as a merged one.
  const documents = digest.documents.read(sourceFiles.length);
  const ended = endedDocuments(documents);
  const kept = keepProblemsFirst(ended, documents);
  // Paths are made distinct before they are counted or cut, so a file reported by two documents
  // counts once, both in outputCount and in the test for a single file.
  const paths = [...new Set([...documents.completions.values()].flatMap((event) => event.outputPaths))];
  return {
    fileResults: kept.map((fileIndex) => fileResultOf(documents, fileIndex, sourceFiles)),
    ...(kept.length < ended.length && { fileResultsOmitted: ended.length - kept.length }),
    stepResults: digest.steps.read(),
    mergedToSingleFile: isSingleFileMerge(steps) && paths.length === 1,
    ...boundPaths(paths, RUN_DETAIL_LIMITS.MAX_RUN_PATHS),
    ...(documents.missingWords.length > 0 && {
      missingWords: documents.missingWords.slice(0, RUN_DETAIL_LIMITS.MAX_FILE_RESULTS),
    }),
  };
}

/** What a merge has made: it can become one Word or Excel file as well. */
export const mergedKind = (paths: readonly string[]): 'PDF' | 'file' =>
  paths.every((path) => /\.pdf$/i.test(path)) ? 'PDF' : 'file';

/** Every document that ended, however many: for a run that is still in memory. */
export const listFileResults = (events: Iterable<RunEvent>, sourceFiles: readonly string[] = []): RunFileResult[] =>
  fileResultsOf(RunDigest.of(events), sourceFiles);

export function fileResultsOf(digest: RunDigest, sourceFiles: readonly string[]): RunFileResult[] {
  const documents = digest.documents.read(sourceFiles.length);
  return endedDocuments(documents).map((fileIndex) => fileResultOf(documents, fileIndex, sourceFiles));
}

/**
 * Uncapped, unlike the missingWords of runResultDetailOf, which stop at MAX_FILE_RESULTS.
 */
export const listMissingWords = (events: Iterable<RunEvent>): readonly MissingWords[] =>
  RunDigest.of(events).documents.read(0).missingWords;

/** Splitting and data rows make several documents, wherever the step stands. */
export function isSingleFileMerge(steps: readonly SingleFileMergeStep[]): boolean {
  // Lower case on both sides, so 'Merge' and 'merge' are the same method.
  const methods = new Set(steps.map(({ block }) => block?.method?.toLowerCase()));
  return methods.has('merge') && !methods.has('split') && !methods.has('import-data');
}

/** The indices of the documents that have ended, in order. */
function endedDocuments({ completions, failures }: RunDocuments): number[] {
  // A failure without a completion counts as an end too. The set removes indices found in both
  // maps, and the comparer is needed because the default sort compares as text and would put 10
  // before 9.
  return [...new Set([...completions.keys(), ...failures.keys()])].sort((a, b) => a - b);
}

function fileResultOf(documents: RunDocuments, fileIndex: number, sourceFiles: readonly string[]): RunFileResult {
  const completion = documents.completions.get(fileIndex);
  // Undefined for an index past the sources, which leads to the name 'merged.pdf' when no event
  // gave one.
  const path = sourceFiles[fileIndex];
  const outcome = outcomeOf(completion);
  // Can stay undefined for a failed document, when it ended without success and no step failure
  // was recorded; the key is then left out.
  const failure = outcome === 'failed' ? failureOf(documents, fileIndex) : undefined;
  return {
    fileIndex,
    // The name that a retry finds the document by, so not the one that its result was given.
    fileName: documents.names.get(fileIndex) ?? completion?.fileName ?? (path ? getFileName(path) : 'merged.pdf'),
    outcome,
    ...boundPaths(completion?.outputPaths ?? [], RUN_DETAIL_LIMITS.MAX_PATHS_PER_FILE),
    ...(failure && { failure }),
    ...(outcome === 'skipped' && { skip: skipOf(documents, fileIndex) }),
  };
}

/**
 * Excluded and skipped are tested before success, since an excluded document may carry success:
 * true and would otherwise read as saved. No completion at all gives 'failed', which holds because
 * callers pass only indices that have a completion or a failure.
 */
function outcomeOf(completion: FileCompletedEvent | undefined): RunFileOutcome {
  if (completion?.excluded) return 'excluded';
  if (completion?.skipped) return 'skipped';
  return completion?.success ? 'saved' : 'failed';
}

function failureOf({ failures }: RunDocuments, fileIndex: number): RunFileFailure | undefined {
  const failure = failures.get(fileIndex);
  if (!failure) return undefined;
  const { stepIndex, stepName, failureKind: kind, reasonId, error, serviceSentence } = failure;
  return {
    stepIndex,
    stepName,
    kind,
    reasonId,
    error: shorten(error),
    ...(serviceSentence && { serviceSentence: shorten(serviceSentence) }),
  };
}

function skipOf({ completions, skips }: RunDocuments, fileIndex: number): RunFileSkip {
  const skip = skips.get(fileIndex);
  // `||` lets an empty skipReason fall through to the reason of the skipped step, where `??` would
  // keep the empty text.
  const reason = shorten(completions.get(fileIndex)?.skipReason || (skip?.reason ?? ''));
  if (!skip) return { reason };
  const { stepIndex, stepName, reasonKind: kind, reasonId } = skip;
  return { stepIndex, stepName, kind, reasonId, reason };
}

function shorten(text: string): string {
  const limit = RUN_DETAIL_LIMITS.MAX_ERROR_LENGTH;
  // The ellipsis takes one of the 300 places: 301 characters become 299 and the ellipsis.
  return text.length > limit ? `${text.slice(0, limit - 1)}…` : text;
}

function boundPaths(paths: readonly string[], limit: number) {
  // outputCount appears only when paths were cut, so its absence means that the list is whole.
  return { outputPaths: paths.slice(0, limit), ...(paths.length > limit && { outputCount: paths.length }) };
}

/**
 * Problems are whatever wasn't saved, so skipped and excluded documents rank with the failed ones.
 * With more than 100 problems no saved document is kept, and the problems with the highest indices
 * are cut as well.
 */
function keepProblemsFirst(ended: readonly number[], { completions }: RunDocuments): readonly number[] {
  const limit = RUN_DETAIL_LIMITS.MAX_FILE_RESULTS;
  if (ended.length <= limit) return ended;
  const isSaved = (fileIndex: number) => outcomeOf(completions.get(fileIndex)) === 'saved';
  // Both filters keep index order, so the cut drops the last saved documents first; the final sort
  // puts the survivors back in source order.
  return [...ended.filter((fileIndex) => !isSaved(fileIndex)), ...ended.filter(isSaved)]
    .slice(0, limit)
    .sort((a, b) => a - b);
}
