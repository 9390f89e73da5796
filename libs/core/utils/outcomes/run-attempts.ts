/** An automatic run that was triggered and did not start: it waits for its cause to clear, or it is given up. */
export type RunAttemptStatus = 'waiting' | 'didnt-run';

/** Stored with the row, so an id never changes. */
export const RUN_ATTEMPT_REASON_IDS = [
  'signed-out',
  'offline',
  'documents-folder-missing',
  'results-folder-missing',
  'results-in-watched-folder',
  'needs-setup',
  'run-in-progress',
  'not-now',
] as const;
export type RunAttemptReasonId = (typeof RUN_ATTEMPT_REASON_IDS)[number];

/** Paths kept per row: the whole history is written again on every change. */
export const ATTEMPT_FILE_LIMIT = 200;

export const ATTEMPT_MAX_WAIT_MS = 24 * 60 * 60 * 1000;

export interface RunAttempt {
  readonly status: RunAttemptStatus;
  readonly reason: RunAttemptReasonId;
  /** Absolute paths, at most `ATTEMPT_FILE_LIMIT`. */
  readonly waitingFiles: readonly string[];
  /** The true number, also when the paths were capped. */
  readonly waitingCount: number;
  /** ISO 8601 UTC; the wait ends `ATTEMPT_MAX_WAIT_MS` after it. */
  readonly waitingSince: string;
  readonly sourceFolder: string;
  readonly destFolder: string;
  /** The folder watch that triggered it. */
  readonly configId?: string;
  /** For "needs-setup": the first blocker as one line. */
  readonly blockerLine?: string;
}
