import { Injectable, inject } from '@angular/core';
import type { RunStopId } from '@orvend/core-utils';
import type { DataSourcePreview, RunCheckWorkflow } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';

/** Null while nobody has looked, or nobody answered. */
export type FolderFacts = Pick<RunCheckWorkflow, 'sourceScan' | 'destExists' | 'destReadable'>;

/** What only a starting run finds out. */
export type RunFacts = Pick<RunCheckWorkflow, 'oversized' | 'sourceFileCount' | 'destInUseBy'>;

export interface DataFileFacts {
  readonly preview?: DataSourcePreview;
  /** The name of the chosen file when it can't be used. */
  readonly unreadable?: string;
}

export const NOT_LOOKED: FolderFacts = { sourceScan: null, destExists: null, destReadable: null };

/** What was found out around the open workflow. Nothing of it is stored, and another workflow starts without. */
@Injectable()
export class WorkflowFacts {
  private readonly workflow = inject(OpenWorkflow);

  readonly folders = this.workflow.whileOpen(NOT_LOOKED);
  readonly dataFile = this.workflow.whileOpen<DataFileFacts>({});
  /** Stays while the checklist holds the run, so that its rows do. */
  readonly run = this.workflow.whileOpen<RunFacts>({});
  /** Why the last attempt stopped before its first file. */
  readonly runStop = this.workflow.whileOpen<RunStopId | undefined>(undefined);
  /** The run on screen may offer to run the workflow automatically. */
  readonly offersAutomation = this.workflow.whileOpen(false);
}
