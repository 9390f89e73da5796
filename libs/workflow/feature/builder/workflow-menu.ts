import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { WORKFLOW_EXPORT_HANDLER } from '@orvend/shared-utils';
import { OpenWorkflow } from './open-workflow';
import { WorkflowDeletion } from './workflow-deletion';

/** What the header's menu does with the whole workflow. */
@Injectable()
export class WorkflowMenu {
  private readonly workflow = inject(OpenWorkflow);
  private readonly deletion = inject(WorkflowDeletion);
  private readonly router = inject(Router);
  private readonly exportWorkflow = inject(WORKFLOW_EXPORT_HANDLER, { optional: true });

  /** Works during a run as well. The handler tells the person about the result. */
  async export(): Promise<void> {
    this.workflow.ensureListed();
    const entry = this.workflow.entry();
    if (entry) await this.exportWorkflow?.(entry);
  }

  async delete(): Promise<void> {
    const isDeleted = await this.deletion.ask({ id: this.workflow.id(), name: this.workflow.name() });
    if (isDeleted) await this.router.navigate(['/workflows']);
  }
}
