/** One watched folder, as the settings hold it. */
export interface WatchFolderConfig {
  /** The workflow's id: a workflow has at most one watch. */
  readonly id: string;
  readonly watchPath: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly destPath: string;
  readonly enabled: boolean;
  /** Quiet time after the last change before the folder is looked at. */
  readonly debounceMs: number;
  readonly createdAt: string;
  /** The files that the page has been told of, or that were there before the watch. Written by the main process alone. */
  readonly seenFiles?: readonly string[];
}

/** The folders of a workflow, which may not be watched yet. */
export type FoldersOfWatch = Pick<WatchFolderConfig, 'id' | 'watchPath' | 'destPath'>;

export interface WatchFolderStatus {
  readonly id: string;
  /** Whether the folder is being watched at the moment. */
  readonly active: boolean;
  /** The folder is gone, or on a drive that doesn't answer. */
  readonly outOfReach: boolean;
}

/** New files in a watched folder. */
export interface WatchTriggeredEvent {
  readonly configId: string;
  readonly watchPath: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly destPath: string;
  /** Full paths. */
  readonly files: readonly string[];
  /** They arrived while the application was closed, and their drive answers only now. */
  readonly areMissed?: boolean;
  /** The settings come from a backup or another computer, so files that look new may have run since. */
  readonly mayHaveRun?: boolean;
}

/** Files that arrived while the application was closed. */
export type WatchCatchupItem = WatchTriggeredEvent;

/** "paused": it waits, because all watching is paused from the tray. Only "failed" is a problem. */
export type WatchSaveOutcome = 'started' | 'paused' | 'failed' | 'not-requested';

/** A finished automatic run, for the system's notification. */
export interface RunFinishedNotice {
  readonly runId: string;
  /** May be empty. */
  readonly workflowName: string;
  readonly total: number;
  readonly succeeded: number;
  /** Skipped documents are not failures. */
  readonly failed: number;
  readonly outputFolderName?: string;
  /** Why the run saved nothing: one sentence with its full stop. */
  readonly reasonLine?: string;
  /** The page shows this run already. */
  readonly visible: boolean;
}
