import type { DataRowsLeft, RunTrigger } from '@orvend/core-utils';
import type { RunCheckWorkflow, ValidationContext } from '@orvend/workflow-utils';
import type { BlockedReason } from './run-refusal';
import { RunRefusal } from './run-refusal';

/** Limits a run to some files of a folder. The folder is kept too, since others can have files of the same names. */
export interface OnlyFiles {
  readonly folder: string;
  readonly names: ReadonlySet<string>;
  /** If the run shall repeat only some rows of the data file. */
  readonly dataRows?: DataRowsLeft | undefined;
}

/** The workflow as such a run sees it: whatever else lies in the folder, or in the workflow's own, doesn't matter. */
export function limitedTo(onlyFiles: OnlyFiles | undefined, workflow: RunCheckWorkflow): RunCheckWorkflow {
  if (!onlyFiles) return workflow;
  const supported = workflow.sourceFileCount ?? onlyFiles.names.size;
  return { ...workflow, sourceFolder: onlyFiles.folder, sourceScan: { exists: true, supported, unsupported: 0 } };
}

/** The workflow as it was when the run was started by the person. Later changes on the page don't affect the run. */
export interface AskedRun {
  readonly trigger: RunTrigger;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly isAutomatic: boolean;
  /** The steps, both folders and what is known about them. */
  readonly workflow: RunCheckWorkflow;
  readonly validation: ValidationContext;
  readonly creditsEstimate: number;
  /** Ids of the questions that were answered with "keep as it is". */
  readonly accepted: ReadonlySet<string>;
  readonly skippedFiles: ReadonlySet<string>;
  readonly onlyFiles: OnlyFiles | undefined;
}

/** One attempt to start a run. It can be stopped at any time, also while it waits for a drive that never answers. */
export class RunAttempt {
  /** The reason to report if the attempt ends at this point. */
  stage: BlockedReason = 'source_missing';
  private readonly ending = new AbortController();
  private readonly stopped = new Promise<never>((_, reject) => {
    this.ending.signal.addEventListener('abort', () => reject(new RunRefusal(this.stage)));
  });

  constructor(public asked: AskedRun) {
    // Prevents an unhandled rejection if the attempt is stopped while nothing waits for it.
    this.stopped.catch(() => undefined);
  }

  stop(): void {
    this.ending.abort();
  }

  waitFor<T>(answer: Promise<T>): Promise<T> {
    return Promise.race([answer, this.stopped]);
  }
}
