import type { RunTrigger } from '../analytics/run-trigger';
import type { DataRowsLeft } from '../outcomes/data-rows';
import type { MissingWords } from '../outcomes/missing-words';
import type { RunAttempt } from '../outcomes/run-attempts';
import type { RunReasonId } from '../outcomes/run-reasons';
import type { StepFailureKind, StepSkipKind } from './run-event';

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

/** "excluded": the person removed the file at a review. */
export type RunFileOutcome = 'saved' | 'failed' | 'skipped' | 'excluded';

/** The first step that failed the file. */
export interface RunFileFailure {
  readonly stepIndex: number;
  readonly stepName: string;
  readonly kind: StepFailureKind;
  /** Absent reads as the fallback reason. */
  readonly reasonId?: RunReasonId;
  readonly error: string;
  /** What the service said of the document, where no reason of the catalogue says as much. */
  readonly serviceSentence?: string;
}

/** The step is absent when only the file's own outcome was seen. */
export interface RunFileSkip {
  readonly stepIndex?: number;
  readonly stepName?: string;
  readonly kind?: StepSkipKind;
  readonly reasonId?: RunReasonId;
  readonly reason: string;
}

export interface RunFileResult {
  readonly fileIndex: number;
  readonly fileName: string;
  readonly outcome: RunFileOutcome;
  readonly outputPaths: readonly string[];
  /** The true number of outputs when `outputPaths` was capped. */
  readonly outputCount?: number;
  readonly failure?: RunFileFailure;
  readonly skip?: RunFileSkip;
}

export interface RunStepResult {
  readonly stepIndex: number;
  readonly stepName: string;
  readonly succeeded: number;
  readonly failed: number;
  readonly skipped: number;
}

/** What is kept of one run beyond its counts; the lists are capped, the numbers beside them are not. */
export interface RunResultDetail {
  readonly fileResults: readonly RunFileResult[];
  /** How many file records the cap dropped; absent means none. */
  readonly fileResultsOmitted?: number;
  readonly stepResults: readonly RunStepResult[];
  readonly mergedToSingleFile: boolean;
  readonly outputPaths: readonly string[];
  /** The true number of outputs when `outputPaths` was capped. */
  readonly outputCount?: number;
  /** Documents that lack words which were to be hidden. */
  readonly missingWords?: readonly MissingWords[];
}

/**
 * One row of History. Stored rows outlive the version that wrote them, so the record only grows by optional fields;
 * an absent one means "not recorded", and absent counts read as 0.
 */
export interface RunHistoryEntry extends Partial<RunResultDetail> {
  readonly id: string;
  readonly workflowName: string;
  readonly startedAt: string;
  readonly completedAt: string;
  readonly durationMs: number;
  readonly sourceFolder: string;
  readonly destFolder: string;
  readonly filesProcessed: number;
  readonly succeeded: number;
  readonly failed: number;
  readonly skipped?: number;
  readonly excluded?: number;
  /** How many of the failed had nothing to redact and were saved as they were; `countRunDocuments` takes them out. */
  readonly unchanged?: number;
  readonly creditsEstimate: number;
  /** "" until the log has been written. */
  readonly logPath: string;
  /** "manual" stands in rows of older versions and is never written. */
  readonly trigger?: RunTrigger | 'manual';
  /** Where the steps really ran, not what the setting said; absent reads as "cloud". */
  readonly executionMode?: 'cloud' | 'local' | 'mixed';
  /** Step completions on the local engine. */
  readonly localSteps?: number;
  /** A run belongs to its workflow by this id, and by name only when the row has none. */
  readonly workflowId?: string;
  /** Absent means not recorded, never "nothing left to run". */
  readonly unfinishedFiles?: RunUnfinishedFiles;
  /** Somebody has closed the banner that told of this run and offered what it had left. */
  readonly bannerClosed?: boolean;
  /** How many of the unfinished documents a newer row has. That one offers them, and this one stays as it was recorded. */
  readonly takenUp?: number;
  /** Only on the row of a run that never started: look here before reading the counts. */
  readonly attempt?: RunAttempt;
}
