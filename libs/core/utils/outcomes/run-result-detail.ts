import { getFileName } from '../constants/path-names';
import type { FileCompletedEvent, RunEvent } from '../models/run-event';
import { RunEventType } from '../models/run-event';
import type {
  RunFileFailure,
  RunFileOutcome,
  RunFileResult,
  RunFileSkip,
  RunResultDetail,
  RunStepResult,
} from '../models/run-history';
import type { RunDocuments } from './run-documents';
import { readRunDocuments } from './run-documents';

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

export interface SingleFileMergeStep {
  readonly block?: { readonly method?: string };
}

export interface RunDetailContext {
  /** Paths in the order of their file indices. */
  readonly sourceFiles: readonly string[];
  readonly steps: readonly SingleFileMergeStep[];
}

export function buildRunResultDetail(events: Iterable<RunEvent>, context: RunDetailContext): RunResultDetail {
  const { sourceFiles, steps } = context;
  const documents = readRunDocuments(events, sourceFiles.length);
  const files = fileResultsOf(documents, sourceFiles);
  const kept = keepProblemsFirst(files);
  const paths = [...new Set([...documents.completions.values()].flatMap((event) => event.outputPaths))];
  return {
    fileResults: kept,
    ...(kept.length < files.length && { fileResultsOmitted: files.length - kept.length }),
    stepResults: tallySteps(events),
    mergedToSingleFile: isSingleFileMerge(steps) && paths.length === 1,
    ...boundPaths(paths, RUN_DETAIL_LIMITS.MAX_RUN_PATHS),
  };
}

/** Every document that ended, however many: for a run that is still in memory. */
export function listFileResults(events: Iterable<RunEvent>, sourceFiles: readonly string[] = []): RunFileResult[] {
  return fileResultsOf(readRunDocuments(events, sourceFiles.length), sourceFiles);
}

/** Splitting and data rows make several documents, wherever the step stands. */
export function isSingleFileMerge(steps: readonly SingleFileMergeStep[]): boolean {
  const methods = new Set(steps.map(({ block }) => block?.method?.toLowerCase()));
  return methods.has('merge') && !methods.has('split') && !methods.has('import-data');
}

function fileResultsOf(documents: RunDocuments, sourceFiles: readonly string[]): RunFileResult[] {
  const { names, completions, failures } = documents;
  const indices = [...new Set([...completions.keys(), ...failures.keys()])].sort((a, b) => a - b);
  return indices.map((fileIndex) => {
    const completion = completions.get(fileIndex);
    const path = sourceFiles[fileIndex];
    const outcome = completion ? outcomeOf(completion) : 'failed';
    const failure = outcome === 'failed' ? failureOf(documents, fileIndex) : undefined;
    return {
      fileIndex,
      // The name that a retry finds the document by, so not the one that its result was given.
      fileName: names.get(fileIndex) ?? completion?.fileName ?? (path ? getFileName(path) : 'merged.pdf'),
      outcome,
      ...boundPaths(completion?.outputPaths ?? [], RUN_DETAIL_LIMITS.MAX_PATHS_PER_FILE),
      ...(failure && { failure }),
      ...(outcome === 'skipped' && { skip: skipOf(documents, fileIndex) }),
    };
  });
}

function outcomeOf({ excluded, skipped, success }: FileCompletedEvent): RunFileOutcome {
  if (excluded) return 'excluded';
  if (skipped) return 'skipped';
  return success ? 'saved' : 'failed';
}

function failureOf({ failures }: RunDocuments, fileIndex: number): RunFileFailure | undefined {
  const failure = failures.get(fileIndex);
  if (!failure) return undefined;
  const { stepIndex, stepName, failureKind: kind, reasonId, error } = failure;
  return { stepIndex, stepName, kind, reasonId, error: shorten(error) };
}

function skipOf({ completions, skips }: RunDocuments, fileIndex: number): RunFileSkip {
  const skip = skips.get(fileIndex);
  const reason = shorten(completions.get(fileIndex)?.skipReason || (skip?.reason ?? ''));
  if (!skip) return { reason };
  const { stepIndex, stepName, reasonKind: kind, reasonId } = skip;
  return { stepIndex, stepName, kind, reasonId, reason };
}

function shorten(text: string): string {
  const limit = RUN_DETAIL_LIMITS.MAX_ERROR_LENGTH;
  return text.length > limit ? `${text.slice(0, limit - 1)}…` : text;
}

function boundPaths(paths: readonly string[], limit: number) {
  return { outputPaths: paths.slice(0, limit), ...(paths.length > limit && { outputCount: paths.length }) };
}

function keepProblemsFirst(files: readonly RunFileResult[]): readonly RunFileResult[] {
  const limit = RUN_DETAIL_LIMITS.MAX_FILE_RESULTS;
  if (files.length <= limit) return files;
  const isSaved = ({ outcome }: RunFileResult) => outcome === 'saved';
  return [...files.filter((file) => !isSaved(file)), ...files.filter(isSaved)]
    .slice(0, limit)
    .sort((a, b) => a.fileIndex - b.fileIndex);
}

type StepOutcome = 'succeeded' | 'failed' | 'skipped';

/** A step that runs file by file says its counts itself; Merge, or a step that was cut off, is counted here. */
function tallySteps(events: Iterable<RunEvent>): RunStepResult[] {
  const counted = new Map<number, RunStepResult>();
  const told = new Map<number, RunStepResult>();
  const count = ({ stepIndex, stepName }: Omit<RunStepResult, StepOutcome>, outcome: StepOutcome) => {
    const tally = counted.get(stepIndex) ?? { stepIndex, stepName, succeeded: 0, failed: 0, skipped: 0 };
    counted.set(stepIndex, { ...tally, [outcome]: tally[outcome] + 1 });
  };
  for (const event of events) {
    if (event.type === RunEventType.STEP_COMPLETED) count(event, 'succeeded');
    if (event.type === RunEventType.STEP_FAILED) count(event, 'failed');
    if (event.type === RunEventType.STEP_SKIPPED) count(event, 'skipped');
    if (event.type === RunEventType.BATCH_STEP_COMPLETED) {
      const { stepIndex, stepName, succeededCount: succeeded, failedCount: failed, skippedCount: skipped = 0 } = event;
      told.set(stepIndex, { stepIndex, stepName, succeeded, failed, skipped });
    }
  }
  return [...new Map([...counted, ...told]).values()].sort((a, b) => a.stepIndex - b.stepIndex);
}
