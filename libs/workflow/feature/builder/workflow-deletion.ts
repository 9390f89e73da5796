import { Injectable, inject } from '@angular/core';
import { AssistantHistoryService } from '@orvend/assistant-data-access';
import { ConfirmService } from '@orvend/shared-ui';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { WorkflowManagerService, WorkflowRunStatusService } from '@orvend/shared-utils';
import { LiveRunNotice, WorkflowStore } from '@orvend/workflow-data-access';
import { FolderWatches } from './folder-watches';

/** Deletes workflows and ends their folder watches. Their runs stay in History. */
@Injectable({ providedIn: 'root' })
export class WorkflowDeletion {
  private readonly workflows = inject(WorkflowManagerService);
  private readonly notice = inject(LiveRunNotice);
  private readonly store = inject(WorkflowStore);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly watches = inject(FolderWatches);
  private readonly chats = inject(AssistantHistoryService);
  private readonly questions = inject(ConfirmService);

  /** Answers whether the workflow was deleted: the person may decide against it, or a run begin meanwhile. */
  async ask({ id, name }: Pick<SavedWorkflowEntry, 'id' | 'name'>): Promise<boolean> {
    if (this.notice.isInTheWay(id)) return false;
    const chats = goingChats(await this.chats.conversationCountFor(id));
    const isAgreed = await this.questions.confirm({
      title: 'Delete workflow?',
      message: `"${name}" will be permanently deleted.${chats} This cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    });
    return isAgreed && this.delete(id);
  }

  /** A workflow that is running stays, also when the run began while somebody was asked. */
  delete(workflowId: string): boolean {
    if (this.notice.isInTheWay(workflowId)) return false;
    this.store.resetRun(workflowId);
    this.badges.clear(workflowId);
    this.watches.end(workflowId);
    void this.chats.deleteForWorkflow(workflowId);
    this.workflows.deleteFromIndex(workflowId);
    return true;
  }
}

/** The workflow's chats are deleted with it, since they can't be reached without it. */
function goingChats(count: number): string {
  if (count === 0) return '';
  return ` Its ${count === 1 ? 'Assistant chat' : `${count} Assistant chats`} will go too.`;
}
