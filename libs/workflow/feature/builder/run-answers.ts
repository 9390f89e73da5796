import { Injectable, inject } from '@angular/core';
import type { RunTrigger } from '@orvend/core-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import { OpenWorkflow } from './open-workflow';
import type { OnlyFiles } from './run-attempt';
import { WorkflowFacts } from './workflow-facts';

const NONE: ReadonlySet<string> = new Set();

/** What the person has answered for the next run of the open workflow. A run uses it up. */
@Injectable()
export class RunAnswers {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly runs = inject(WorkflowRunService);

  /** Ids of the questions that were answered with "keep as it is". */
  readonly accepted = this.workflow.whileOpen(NONE);
  readonly skippedFiles = this.workflow.whileOpen(NONE);
  /** The files to run; undefined for the whole documents folder. */
  readonly onlyFiles = this.workflow.whileOpen<OnlyFiles | undefined>(undefined);
  /** A run waits for answers in the checklist, which stays open until then. */
  readonly holdsRun = this.workflow.whileOpen(false);
  /** How the run was started that waits for the person to sign in; undefined if none does. */
  readonly waitsForSignIn = this.workflow.whileOpen<RunTrigger | undefined>(undefined);

  /** Files may have changed while the person was in another application. The next run looks at them anew. */
  forgetSizes(): void {
    const { destInUseBy, changedRows } = this.facts.run();
    this.facts.run.set({
      // Who looks into the data file comes back to answer this.
      changedRows,
      destInUseBy: destInUseBy && this.runs.destFolderInUseBy(this.workflow.destFolder(), this.workflow.id()),
    });
  }

  /** After another folder was chosen, the answers about the files of the old one no longer apply. */
  forgetFolders(): void {
    this.facts.run.set({});
    this.accepted.set(NONE);
    this.skippedFiles.set(NONE);
  }

  clear(): void {
    this.forgetFolders();
    this.onlyFiles.set(undefined);
    this.holdsRun.set(false);
    this.waitsForSignIn.set(undefined);
  }
}
