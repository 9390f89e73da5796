import type { RunTrigger } from '@orvend/core-utils';
import type { RunCheckWorkflow, ValidationContext } from '@orvend/workflow-utils';
import type { BlockedReason } from './run-refusal';
import { RunRefusal } from './run-refusal';

/** The only files that a run may take. They stay those of their folder, whatever others have the same names. */
export interface OnlyFiles {
  readonly folder: string;
  readonly names: ReadonlySet<string>;
  /** Of the data file, from 0, when only some of its documents are missing. */
  readonly dataRows?: readonly number[] | undefined;
}

/** A workflow as it was when its run was asked for. The run keeps to it, whatever is opened meanwhile. */
export interface AskedRun {
  readonly trigger: RunTrigger;
  readonly workflowId: string;
  readonly workflowName: string;
  readonly isAutomatic: boolean;
  /** With the steps and both folders. */
  readonly workflow: RunCheckWorkflow;
  readonly validation: ValidationContext;
  readonly creditsEstimate: number;
  /** Ids of the choices that stay as they are. */
  readonly accepted: ReadonlySet<string>;
  readonly skippedFiles: ReadonlySet<string>;
  readonly onlyFiles: OnlyFiles | undefined;
}

/** One attempt to start a run. It can be stopped at any time, also while it waits for a drive that never answers. */
export class RunAttempt {
  /** Why it is refused should it end here. */
  stage: BlockedReason = 'source_missing';
  private readonly ending = new AbortController();
  private readonly stopped = new Promise<never>((_, reject) => {
    this.ending.signal.addEventListener('abort', () => reject(new RunRefusal(this.stage)));
  });

  constructor(public asked: AskedRun) {
    // Somebody may stop it while it waits for nothing.
    this.stopped.catch(() => undefined);
  }

  stop(): void {
    this.ending.abort();
  }

  waitFor<T>(answer: Promise<T>): Promise<T> {
    return Promise.race([answer, this.stopped]);
  }
}
