/*
 * Holds a workflow in memory and offers the edits that the tools call. Every edit of steps builds
 * a new array and passes it through `edit`, which decides whether it replaces the old one. Step
 * objects are never changed in place, so a list read earlier keeps its contents.
 */
import type { WorkflowDocument, WorkflowStep } from '@orvend/core-utils';
import { getBlockByMethod } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { fromPersistedSteps, isKnownStep } from '@orvend/workflow-utils';
import type { WorkflowStoreApi } from './workflow-store-api';

/** A copy of a workflow for the tools. The caller decides whether to store the changes. */
export class OffscreenWorkflowApi implements WorkflowStoreApi {
  /**
   * These functions read the fields on each call, so a `builder` taken out once still shows later
   * edits.
   */
  readonly builder = {
    steps: () => this.steps,
    name: () => this.name,
    description: () => this.description,
  };

  constructor(
    private steps: readonly OpenedStep[],
    private name: string,
    private description: string,
  ) {}

  static fromDocument({ steps, name, description }: WorkflowDocument): OffscreenWorkflowApi {
    return new OffscreenWorkflowApi(fromPersistedSteps(steps, getBlockByMethod), name, description);
  }

  addStep(step: OpenedStep, index = -1): void {
    const { length } = this.steps;
    // An index equal to the length is valid and means the end, as does any index out of range,
    // such as the default -1.
    this.edit(this.steps.toSpliced(index >= 0 && index <= length ? index : length, 0, step));
  }

  removeStep(index: number): void {
    this.edit(this.steps.filter((_, i) => i !== index));
  }

  moveStep(from: number, to: number): void {
    // The step is taken out first, so `to` counts in the shortened list: moving 0 to 2 in a, b, c
    // gives b, c, a.
    this.edit(this.steps.toSpliced(from, 1).toSpliced(to, 0, ...this.steps.slice(from, from + 1)));
  }

  changeStepParameter(index: number, name: string, value: string): void {
    // Returning the same object for an equal value is what lets `edit` see that nothing changed.
    this.editStep(index, (step) =>
      step.parameterValues[name] === value
        ? step
        : { ...step, parameterValues: { ...step.parameterValues, [name]: value } },
    );
  }

  togglePauseForReview(index: number): void {
    this.editStep(index, (step) => ({ ...step, pauseForReview: !step.pauseForReview }));
  }

  toggleReviewMergeOrder(index: number): void {
    this.editStep(index, (step) => ({ ...step, reviewMergeOrder: !step.reviewMergeOrder }));
  }

  /**
   * An omitted or undefined member keeps its value, while an empty text is stored.
   */
  setWorkflowMeta({
    name = this.name,
    description = this.description,
  }: Partial<Record<'name' | 'description', string | undefined>>): void {
    this.name = name;
    this.description = description;
  }

  clearWorkflow(): void {
    this.edit([]);
  }

  private editStep(index: number, changed: (step: WorkflowStep) => WorkflowStep): void {
    this.edit(this.steps.map((step, i) => (i === index && isKnownStep(step) ? changed(step) : step)));
  }

  /** Keeps the same array if no step has changed, so that callers can compare arrays. */
  private edit(steps: readonly OpenedStep[]): void {
    const isSame = steps.length === this.steps.length && steps.every((step, index) => step === this.steps[index]);
    if (!isSame) this.steps = steps;
  }
}
