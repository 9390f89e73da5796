import { Injectable, inject } from '@angular/core';
import { NotificationStore } from '@orvend/core-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowRunService } from './workflow-run.service';

/** Tells whoever pressed a button that it does nothing now, since a run needs the workflow as it is. */
@Injectable({ providedIn: 'root' })
export class LiveRunNotice {
  private readonly runs = inject(WorkflowRunService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly notifications = inject(NotificationStore);

  /** Whether a live run is in the way; the person has been told then. */
  isInTheWay(workflowId: string): boolean {
    if (!this.runs.isLive(workflowId)) return false;
    const entry = this.workflows.savedWorkflows().find(({ id }) => id === workflowId);
    const name = entry ? `"${entry.name}"` : 'This workflow';
    this.notifications.notify('warning', `${name} is running. Stop it, or try again when it has finished.`);
    return true;
  }
}
