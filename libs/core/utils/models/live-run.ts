import type { ReviewOutputFile, ReviewType, RunCompletedEvent } from './run-event';

export type StepRunStatus = 'idle' | 'running' | 'paused' | 'success' | 'failed' | 'skipped';

/** One step card, which covers all files of the run. */
export interface StepRunState {
  readonly status: StepRunStatus;
  readonly error?: string;
  readonly skipReason?: string;
  /** From 0 to 1. */
  readonly progress?: number;
  readonly processedCount?: number;
  readonly declinedCount?: number;
  /** In how many documents a search term wasn't found; absent means in none. */
  readonly misses?: ReadonlyMap<string, number>;
}

export type FileRunStatus = 'pending' | 'processing' | 'succeeded' | 'failed' | 'skipped' | 'excluded';

export interface FileRunState {
  readonly fileName: string;
  readonly status: FileRunStatus;
  /** Name of the step working on the file. */
  readonly currentStep?: string;
  readonly error?: string;
  readonly skipReason?: string;
}

export interface ReviewFileItem extends ReviewOutputFile {
  /** With its dot; "" when the name has none. */
  readonly extension: string;
  readonly included: boolean;
}

export interface ReviewModalData {
  readonly stepIndex: number;
  readonly stepName: string;
  readonly stepCount: number;
  readonly files: readonly ReviewFileItem[];
  readonly reviewType?: ReviewType;
}

export type MergeOrderReviewItem = ReviewOutputFile;

export interface MergeOrderReviewData {
  readonly stepIndex: number;
  readonly stepName: string;
  readonly stepCount: number;
  readonly files: readonly MergeOrderReviewItem[];
}

/** "completedWithIssues": finished with output, but a file was skipped or excluded. */
export type RunPhase = 'idle' | 'running' | 'completed' | 'completedWithIssues' | 'failed' | 'cancelled';

export interface RunSummary {
  readonly phase: RunPhase;
  readonly totalFiles: number;
  /** Documents that are made from the rows of a data file; absent without one. */
  readonly dataRows?: number;
  readonly succeededFiles: number;
  readonly failedFiles: number;
  readonly skippedFiles: number;
  readonly excludedFiles: number;
  readonly lastRunAt: string;
  readonly outputFolder: string;
}

/** How a run ended, for the summary as for the run log. */
export function phaseOfCompletedRun(run: Omit<RunCompletedEvent, 'type' | 'timestampUtc'>): RunPhase {
  if (run.cancelled) return 'cancelled';
  if (run.failedFiles > 0 || run.succeededFiles === 0) return 'failed';
  return (run.skippedFiles ?? 0) > 0 || (run.excludedFiles ?? 0) > 0 ? 'completedWithIssues' : 'completed';
}
