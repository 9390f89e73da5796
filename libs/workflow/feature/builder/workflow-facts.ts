import { Injectable, inject } from '@angular/core';
import type { RunStopId } from '@orvend/core-utils';
import type { DataSourcePreview, RunCheckWorkflow } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';

/** Values are null until the folders were checked, and if the check failed. */
export type FolderFacts = Pick<
  RunCheckWorkflow,
  'sourceScan' | 'destExists' | 'destReadable' | 'wayBack' | 'unreadableFiles'
>;

/** What is found out only when a run starts. */
export type RunFacts = Pick<RunCheckWorkflow, 'oversized' | 'sourceFileCount' | 'destInUseBy' | 'changedRows'>;

export interface DataFileFacts {
  readonly preview?: DataSourcePreview;
  /** The name of the chosen file when it can't be used. */
  readonly unreadable?: string;
}

export const NOT_LOOKED: FolderFacts = { sourceScan: null, destExists: null, destReadable: null };

/** What is known about the surroundings of the open workflow. It is never stored, and reset for each workflow. */
@Injectable()
export class WorkflowFacts {
  private readonly workflow = inject(OpenWorkflow);

  readonly folders = this.workflow.whileOpen(NOT_LOOKED);
  readonly dataFile = this.workflow.whileOpen<DataFileFacts>({});
  /** Kept while a run waits for the checklist, so that the questions in it stay. */
  readonly run = this.workflow.whileOpen<RunFacts>({});
  /** Why the last attempt stopped before its first file. */
  readonly runStop = this.workflow.whileOpen<RunStopId | undefined>(undefined);
  /** Whether the result of the run may offer to run the workflow automatically. */
  readonly offersAutomation = this.workflow.whileOpen(false);
}
