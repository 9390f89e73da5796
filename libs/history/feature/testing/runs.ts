/*
 * Builds runs, attempts and failed files for tests from complete defaults, so that a test spells
 * out only the fields it is about. Overrides are spread last and replace whole fields: nested
 * objects are not merged.
 */
import type { RunAttempt, RunFileResult, RunHistoryEntry, RunReasonId } from '@orvend/core-utils';

/** Of the workflow "w", with nothing to show for it. */
export const run = (id: string, more: Partial<RunHistoryEntry> = {}): RunHistoryEntry => ({
  id,
  workflowId: 'w',
  workflowName: id,
  startedAt: '2000-01-03T16:10:00',
  completedAt: '',
  durationMs: 0,
  sourceFolder: '/in',
  destFolder: '/home/ana/Processed',
  filesProcessed: 1,
  succeeded: 0,
  failed: 0,
  creditsEstimate: 0,
  logPath: '',
  ...more,
});

/**
 * Waiting unless told otherwise. A run that is given an attempt is judged by its status, ahead of
 * any counts.
 */
export const attemptOf = (more: Partial<RunAttempt>): RunAttempt => ({
  status: 'waiting',
  reason: 'signed-out',
  waitingFiles: [],
  waitingCount: 0,
  waitingSince: '',
  sourceFolder: '/in',
  destFolder: '/out',
  ...more,
});

/** A document that the second step failed. */
export const failedFile = (fileName: string, reasonId: RunReasonId, stepName = 'Optimize PDF'): RunFileResult => ({
  fileIndex: 0,
  fileName,
  outcome: 'failed',
  outputPaths: [],
  failure: { stepIndex: 1, stepName, kind: 'cloud_api', reasonId, error: '' },
});
