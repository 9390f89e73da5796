import type { ExecutionMode, RunHistoryEntry, RunReasonId } from '@orvend/core-utils';

/** A run as a test asks for it. */
export interface RunOrder {
  readonly workflowId: string;
  readonly steps: readonly { readonly block: string; readonly values?: Readonly<Record<string, string>> }[];
  readonly sourceFolder: string;
  /** Absent: all files of the folder. */
  readonly fileNames?: readonly string[];
  readonly destFolder: string;
  readonly mode: ExecutionMode;
}

export interface DocumentReport {
  readonly name: string;
  readonly outcome: 'succeeded' | 'failed' | 'skipped';
  readonly outputPaths: readonly string[];
  /** Of the first step that failed. */
  readonly reason?: RunReasonId | undefined;
}

export interface RunReport {
  readonly status: string;
  /** The run's row in History. */
  readonly row: RunHistoryEntry | undefined;
  /** What the run said about each document, as often as it did. */
  readonly documents: readonly DocumentReport[];
}

/** `window.orvendRuns`: starts runs as the builder does, without the checks before them. */
export interface RunHandle {
  isSignedIn(): boolean;
  /** Answers once the workflow is free again. */
  run(order: RunOrder): Promise<RunReport>;
  stop(workflowId: string): void;
  /** Opens the order's workflow in the builder, which then shows its run. */
  show(order: RunOrder): Promise<void>;
  /** How many steps a workflow's run has done; one counts for each document. */
  stepsDone(workflowId: string): number;
  /** Saves the list of workflows without a pause for so long; answers how often. */
  saveWorkflowsFor(milliseconds: number): Promise<number>;
}
