import type {
  DataRowsLeft,
  RunAttempt,
  RunAttemptReasonId,
  RunAttemptStatus,
  RunHistoryEntry,
} from '@orvend/core-utils';

/** New files of a watched folder, and the workflow that is to run on them. */
export interface ArrivedFiles {
  readonly workflowId: string;
  /** May be empty. */
  readonly workflowName: string;
  /** Full paths. */
  readonly files: readonly string[];
  readonly sourceFolder: string;
  readonly destFolder: string;
  /** The folder watch that found them. */
  readonly configId?: string | undefined;
  /** Rows of the data file that the files are to run with. Absent: all. */
  readonly dataRows?: DataRowsLeft | undefined;
}

/** A triggered run that did not start. */
export interface RunAttemptInput extends ArrivedFiles {
  readonly reason: RunAttemptReasonId;
  /** What has to be fixed first, for "needs-setup". */
  readonly blockerLine?: string | undefined;
}

/** A row of History that stands for files instead of a run. */
export interface AttemptEntry extends RunHistoryEntry {
  readonly attempt: RunAttempt;
}

export const isAttemptEntry = (entry: RunHistoryEntry): entry is AttemptEntry => entry.attempt !== undefined;

export function attemptEntry(input: RunAttemptInput, status: RunAttemptStatus, now = new Date()): AttemptEntry {
  const { workflowId, workflowName, reason, sourceFolder, destFolder, configId, dataRows, blockerLine } = input;
  const time = now.toISOString();
  const waitingFiles = [...new Set(input.files)];
  return {
    id: crypto.randomUUID(),
    workflowId,
    workflowName: workflowName || 'Untitled Workflow',
    startedAt: time,
    completedAt: time,
    durationMs: 0,
    sourceFolder,
    destFolder,
    filesProcessed: waitingFiles.length,
    succeeded: 0,
    failed: 0,
    creditsEstimate: 0,
    logPath: '',
    trigger: 'watch',
    attempt: {
      status,
      reason,
      waitingFiles,
      waitingCount: waitingFiles.length,
      waitingSince: time,
      sourceFolder,
      destFolder,
      ...(configId && { configId }),
      ...(dataRows && { dataRows }),
      ...(blockerLine && { blockerLine }),
    },
  };
}
