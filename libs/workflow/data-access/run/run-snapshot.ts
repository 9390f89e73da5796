import type { DataRowsLeft, RunTrigger, WorkflowStep } from '@orvend/core-utils';

/** One run as it was asked for. Whatever changes in the builder meanwhile, the run and its record keep to this. */
export interface WorkflowRunSnapshot {
  readonly workflowId: string;
  /** May be empty. */
  readonly workflowName: string;
  readonly steps: readonly WorkflowStep[];
  /** Full paths, in the order in which they run. */
  readonly sourceFiles: readonly string[];
  readonly sourceFolder: string;
  /** The results folder. */
  readonly destFolder: string;
  readonly baseUrl: string;
  readonly creditsEstimate: number;
  /** ISO 8601 UTC. */
  readonly startedAt: string;
  readonly namingTemplate?: string | undefined;
  /** The most files at the same time; 1 when absent. */
  readonly concurrency?: number | undefined;
  readonly trigger: RunTrigger;
  /** The data rows to make documents from. Absent: all. */
  readonly dataRows?: DataRowsLeft | undefined;
  /** The id of the hidden row in History that already holds the files; a run by hand gets a row of its own. */
  readonly rowId?: string | undefined;
}
