/** A watched folder, as it is stored in the settings. */
export interface WatchFolderConfig {
  /** The id of the workflow, which has at most one watched folder. */
  readonly id: string;
  readonly watchPath: string;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly destPath: string;
  readonly enabled: boolean;
  /** How long the folder has to be unchanged before its new files are reported. */
  readonly debounceMs: number;
  readonly createdAt: string;
  /** Files that existed before the watching began or were already reported. Only the main process changes this. */
  readonly seenFiles?: readonly string[];
}

export interface WatchFolderStatus {
  readonly id: string;
  /** Whether the folder is being watched at the moment. */
  readonly active: boolean;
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
}

/** Files that arrived while the application was closed. */
export type WatchCatchupItem = WatchTriggeredEvent;

/** "paused": watching starts later, since it is paused for all folders in the tray menu. Only "failed" is an error. */
export type WatchSaveOutcome = 'started' | 'paused' | 'failed' | 'not-requested';

/** The content of the system notification about a finished automatic run. */
export interface RunFinishedNotice {
  readonly runId: string;
  /** May be "". */
  readonly workflowName: string;
  readonly total: number;
  readonly succeeded: number;
  /** Failed documents; skipped ones don't count. */
  readonly failed: number;
  readonly outputFolderName?: string;
  /** Why the run has saved nothing, as a complete sentence. */
  readonly reasonLine?: string;
  /** Whether the page already shows this run. */
  readonly visible: boolean;
}
