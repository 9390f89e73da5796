import { Injectable, inject } from '@angular/core';
import { Router } from '@angular/router';
import { AssistantHistoryService } from '@orvend/assistant-data-access';
import { ConfirmService } from '@orvend/shared-ui';
import { WORKFLOW_EXPORT_HANDLER } from '@orvend/shared-utils';
import { LiveRunNotice } from '@orvend/workflow-data-access';
import { OpenWorkflow } from './open-workflow';
import { WorkflowDeletion } from './workflow-deletion';

/** What the header's menu does with the whole workflow. */
@Injectable()
export class WorkflowMenu {
  private readonly workflow = inject(OpenWorkflow);
  private readonly deletion = inject(WorkflowDeletion);
  private readonly notice = inject(LiveRunNotice);
  private readonly chats = inject(AssistantHistoryService);
  private readonly questions = inject(ConfirmService);
  private readonly router = inject(Router);
  private readonly exportWorkflow = inject(WORKFLOW_EXPORT_HANDLER, { optional: true });

  /** Works during a run as well. The handler tells the person about the result. */
  async export(): Promise<void> {
    this.workflow.ensureListed();
    const entry = this.workflow.entry();
    if (entry) await this.exportWorkflow?.(entry);
  }

  async delete(): Promise<void> {
    const workflowId = this.workflow.id();
    if (this.notice.isInTheWay(workflowId)) return;
    const name = this.workflow.name();
    const chats = goingChats(await this.chats.conversationCountFor(workflowId));
    const isAgreed = await this.questions.confirm({
      title: 'Delete workflow?',
      message: `"${name}" will be permanently deleted.${chats} This cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    });
    if (!isAgreed) return;
    this.deletion.delete(workflowId);
    // The workflow is still open if it wasn't deleted because a run has begun in the meantime.
    if (this.workflow.id() !== workflowId) await this.router.navigate(['/workflows']);
  }
}

/** The workflow's chats are deleted with it, since they can't be reached without it. */
function goingChats(count: number): string {
  if (count === 0) return '';
  return ` Its ${count === 1 ? 'Assistant chat' : `${count} Assistant chats`} will go too.`;
}
