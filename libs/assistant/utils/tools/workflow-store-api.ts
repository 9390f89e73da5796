import type { OpenedStep } from '@orvend/workflow-utils';

/**
 * The workflow that a tool works on. A change replaces the array of steps and each changed step, so that callers can
 * compare them with those from before.
 */
export interface WorkflowStoreApi {
  readonly builder: {
    steps(): readonly OpenedStep[];
    name(): string;
    description(): string;
  };
  /** Adds the step at the end if `index` is missing or invalid. */
  addStep(step: OpenedStep, index?: number): void;
  removeStep(index: number): void;
  /** `to` counts among the remaining steps. */
  moveStep(from: number, to: number): void;
  changeStepParameter(index: number, name: string, value: string): void;
  togglePauseForReview(index: number): void;
  toggleReviewMergeOrder(index: number): void;
  /** Sets name and description; what is missing stays as it is. */
  setWorkflowMeta(meta: { readonly name?: string | undefined; readonly description?: string | undefined }): void;
  clearWorkflow(): void;
}
