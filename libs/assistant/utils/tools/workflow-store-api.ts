import type { OpenedStep } from '@orvend/workflow-utils';

/**
 * The workflow that a tool works on. A change installs another list, and another record for each step that it changes;
 * whoever kept the list from before can compare them.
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
  /** `to` is the step's place among the others. */
  moveStep(from: number, to: number): void;
  changeStepParameter(index: number, name: string, value: string): void;
  togglePauseForReview(index: number): void;
  toggleReviewMergeOrder(index: number): void;
  /** Sets name and description; what is missing stays as it is. */
  setWorkflowMeta(meta: { readonly name?: string | undefined; readonly description?: string | undefined }): void;
  clearWorkflow(): void;
}
