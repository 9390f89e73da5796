import { Injectable, computed, inject } from '@angular/core';
import { ShellService } from '@orvend/bridge-data-access';
import { MERGE_ORDER_REVIEW_ENABLED, PAUSE_FOR_REVIEW_ENABLED } from '@orvend/core-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import type { ReviewDecision } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';

/** The review that the open workflow's run is waiting for, and the person's decision. */
@Injectable()
export class RunReviews {
  private readonly workflow = inject(OpenWorkflow);
  private readonly runs = inject(WorkflowRunService);
  private readonly shell = inject(ShellService);

  private readonly waiting = computed(() => this.workflow.run().review);
  private readonly isMergeOrder = computed(() => this.waiting()?.reviewType === 'mergeOrder');
  /** The files that a step made. */
  readonly reviewModalData = computed(() =>
    PAUSE_FOR_REVIEW_ENABLED && !this.isMergeOrder() ? this.waiting() : undefined,
  );
  /** The files that a merge is about to put together. */
  readonly mergeOrderReviewData = computed(() =>
    MERGE_ORDER_REVIEW_ENABLED && this.isMergeOrder() ? this.waiting() : undefined,
  );

  onReviewContinue(decision: ReviewDecision): void {
    this.runs.resolveReview(this.workflow.id(), decision);
  }

  onReviewCancel(): void {
    this.runs.resolveReview(this.workflow.id(), { action: 'cancel', excludedPaths: [] });
  }

  onOpenReviewFile(path: string): void {
    this.shell.openInOstrelPdf(path);
  }
}
