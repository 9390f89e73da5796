import type { RunReasonId } from '../outcomes/run-reasons';

export const RunEventType = {
  RUN_STARTED: 'runStarted',
  FILE_STARTED: 'fileStarted',
  BATCH_STEP_STARTED: 'batchStepStarted',
  STEP_STARTED: 'stepStarted',
  STEP_PROGRESS: 'stepProgress',
  STEP_COMPLETED: 'stepCompleted',
  STEP_FAILED: 'stepFailed',
  STEP_SKIPPED: 'stepSkipped',
  BATCH_STEP_COMPLETED: 'batchStepCompleted',
  REVIEW_PAUSED: 'reviewPaused',
  REVIEW_RESUMED: 'reviewResumed',
  FILE_COMPLETED: 'fileCompleted',
  RUN_COMPLETED: 'runCompleted',
  RUN_LOG: 'runLog',
} as const;
export type RunEventType = (typeof RunEventType)[keyof typeof RunEventType];

/**
 * Why a step failed, set by the place that raises the failure. The values are stored and counted: a new cause gets a
 * new value, an existing one never changes.
 */
export const StepFailureKind = {
  CLOUD_API: 'cloud_api',
  /** The cloud answered with success but without a usable result. */
  CLOUD_RESPONSE: 'cloud_response',
  CLOUD_RATE_LIMITED: 'cloud_rate_limited',
  LOCAL_ENGINE: 'local_engine',
  LOCAL_TIMEOUT: 'local_timeout',
  LOCAL_BUSY: 'local_busy',
  LOCAL_UNAVAILABLE: 'local_unavailable',
  /** The engine is there, but the step is beyond it. */
  LOCAL_UNSUPPORTED: 'local_unsupported',
  LOCAL_NO_OUTPUT: 'local_no_output',
  /** The remedy lies in the workflow's settings. */
  CONFIG_INVALID: 'config_invalid',
  /** The settings are right, but this input doesn't allow the step. */
  INPUT_UNUSABLE: 'input_unusable',
  REVIEW_EXCLUDED_ALL: 'review_excluded_all',
  /** Reserved: a cancelled run emits no failure. */
  CANCELLED: 'cancelled',
  /** The run died while the step was in flight; only usage events carry it. */
  RUN_ERRORED: 'run_errored',
  UNKNOWN: 'unknown',
} as const;
export type StepFailureKind = (typeof StepFailureKind)[keyof typeof StepFailureKind];

/** Why a step declined a file. Stored and counted like `StepFailureKind`. */
export const StepSkipKind = {
  UNSUPPORTED_FORMAT: 'unsupported_format',
  /** The file already has the format it would be converted to. */
  REDUNDANT_CONVERSION: 'redundant_conversion',
} as const;
export type StepSkipKind = (typeof StepSkipKind)[keyof typeof StepSkipKind];

export type ReviewType = 'output' | 'mergeOrder';

interface RunEventBase<Type extends RunEventType> {
  readonly type: Type;
  /** ISO 8601 UTC time of emission. */
  readonly timestampUtc: string;
}

/** 0-based position in the whole workflow, an Import data step included. */
interface StepReference {
  readonly stepIndex: number;
  readonly stepName: string;
}

/**
 * A source file has its position in the run's list; the copy made from data row r of file i has i + 1 + r; a merged
 * file, and the merge step itself, have the number of source files.
 */
interface FileStepReference extends StepReference {
  readonly fileIndex: number;
}

export interface RunStartedEvent extends RunEventBase<'runStarted'> {
  readonly fileCount: number;
  readonly stepCount: number;
}

export interface FileStartedEvent extends RunEventBase<'fileStarted'> {
  readonly fileIndex: number;
  readonly fileName: string;
}

export interface BatchStepStartedEvent extends RunEventBase<'batchStepStarted'>, StepReference {
  /** Files still in play for this step. */
  readonly fileCount: number;
}

export interface StepStartedEvent extends RunEventBase<'stepStarted'>, FileStepReference {
  readonly blockId: string;
}

export interface StepProgressEvent extends RunEventBase<'stepProgress'>, FileStepReference {
  /** From 0 to 1. */
  readonly progress: number;
}

export interface StepCompletedEvent extends RunEventBase<'stepCompleted'>, FileStepReference {
  readonly blockId: string;
  /** Null when the step produced no single document, or its size is not known. */
  readonly outputBytes: number | null;
  /** Absent reads as the cloud. */
  readonly executedLocally?: boolean;
  /** All results of the file are in the results folder; absent: it goes on. */
  readonly isSaved?: boolean;
}

export interface StepFailedEvent extends RunEventBase<'stepFailed'>, FileStepReference {
  readonly blockId: string;
  /** For people and the run log; never grouped by or parsed. */
  readonly error: string;
  readonly failureKind: StepFailureKind;
  /** May be a skip reason: the document then counts as skipped. */
  readonly reasonId: RunReasonId;
  /** What the service said of the document, where no reason of the catalogue says as much. */
  readonly serviceSentence?: string;
  /** The file was saved as it was. */
  readonly isSaved?: boolean;
}

export interface StepSkippedEvent extends RunEventBase<'stepSkipped'>, FileStepReference {
  readonly blockId: string;
  readonly reason: string;
  readonly reasonKind: StepSkipKind;
  readonly reasonId: RunReasonId;
}

export interface BatchStepCompletedEvent extends RunEventBase<'batchStepCompleted'>, StepReference {
  readonly succeededCount: number;
  readonly failedCount: number;
  readonly skippedCount?: number;
}

/** One file offered at a review. */
export interface ReviewOutputFile {
  readonly filePath: string;
  readonly fileName: string;
  /** 0 when it could not be read. */
  readonly sizeBytes: number;
}

export interface ReviewPausedEvent extends RunEventBase<'reviewPaused'>, StepReference {
  readonly blockId: string;
  readonly outputFiles: readonly ReviewOutputFile[];
  /** Absent means "output". */
  readonly reviewType?: ReviewType;
}

export interface ReviewResumedEvent extends RunEventBase<'reviewResumed'> {
  readonly stepIndex: number;
  readonly action: 'continue' | 'cancel';
  readonly excludedPaths: readonly string[];
}

/** Read `skipped` first, then `excluded`, then `success`; a file failed only when none of them holds. */
export interface FileCompletedEvent extends RunEventBase<'fileCompleted'> {
  readonly fileIndex: number;
  readonly fileName: string;
  readonly success: boolean;
  readonly outputPaths: readonly string[];
  readonly excluded?: boolean;
  readonly skipped?: boolean;
  /** Only with `skipped`. */
  readonly skipReason?: string;
}

/** Each file is counted once; of a cancelled run, only those that had a result or a reason. */
export interface RunCompletedEvent extends RunEventBase<'runCompleted'> {
  readonly succeededFiles: number;
  readonly failedFiles: number;
  readonly cancelled: boolean;
  readonly excludedFiles?: number;
  readonly skippedFiles?: number;
}

export interface RunLogEvent extends RunEventBase<'runLog'> {
  readonly message: string;
  /** The checksum of the data file that was read. */
  readonly dataFile?: string;
  /** What a step has searched for in a document, in vain. */
  readonly notFound?: {
    readonly stepIndex: number;
    readonly fileIndex: number;
    readonly fileName: string;
    readonly terms: readonly string[];
  };
}

export type RunEvent =
  | RunStartedEvent
  | FileStartedEvent
  | BatchStepStartedEvent
  | StepStartedEvent
  | StepProgressEvent
  | StepCompletedEvent
  | StepFailedEvent
  | StepSkippedEvent
  | BatchStepCompletedEvent
  | ReviewPausedEvent
  | ReviewResumedEvent
  | FileCompletedEvent
  | RunCompletedEvent
  | RunLogEvent;
