import { Injectable, inject } from '@angular/core';
import { AssistantHistoryService } from '@orvend/assistant-data-access';
import { WorkflowManagerService, WorkflowRunStatusService } from '@orvend/shared-utils';
import { FolderWatches, LiveRunNotice, WorkflowStore } from '@orvend/workflow-data-access';

/** Deletes workflows and ends their folder watches. Their runs stay in History. */
@Injectable({ providedIn: 'root' })
export class WorkflowDeletion {
  private readonly workflows = inject(WorkflowManagerService);
  private readonly notice = inject(LiveRunNotice);
  private readonly store = inject(WorkflowStore);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly watches = inject(FolderWatches);
  private readonly chats = inject(AssistantHistoryService);

  /** A workflow that is running stays, also when the run began while somebody was asked. */
  delete(workflowId: string): void {
    if (this.notice.isInTheWay(workflowId)) return;
    this.store.resetRun(workflowId);
    this.badges.clear(workflowId);
    this.watches.end(workflowId);
    void this.chats.deleteForWorkflow(workflowId);
    this.workflows.deleteFromIndex(workflowId);
  }
}
