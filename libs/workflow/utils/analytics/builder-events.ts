import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';

/**
 * A workflow changes by a person's hand and by the assistant's tools; both report through these functions, so that the
 * same change always looks the same. Names of steps and values of parameters never go in.
 */
export type BuilderEventProperties = Record<string, string | number | boolean | undefined>;

/** Who made the change. */
export type BuilderEventSource = 'user' | 'assistant';

/** A step added by keyboard counts as clicked. */
export type StepAddMethod = 'click' | 'drag' | 'assistant';

export interface StepAddition {
  readonly step: WorkflowStep;
  readonly insertIndex: number;
}

export interface ParameterChange {
  /** In the list after the change. */
  readonly stepIndex: number;
  readonly step: WorkflowStep;
  readonly paramName: string;
  /** "" for a value that isn't there, like `after`. */
  readonly before: string;
  readonly after: string;
}

export interface BuilderDiff {
  readonly added: readonly StepAddition[];
  readonly parameterChanges: readonly ParameterChange[];
}

/** Removed and moved steps are no changes, nor are the values that a new step comes with. */
export function diffBuilderSteps(before: readonly WorkflowStep[], after: readonly WorkflowStep[]): BuilderDiff {
  const known = new Map(before.map((step) => [step.id, step]));
  const added: StepAddition[] = [];
  const parameterChanges: ParameterChange[] = [];
  after.forEach((step, index) => {
    const former = known.get(step.id);
    if (!former) {
      added.push({ step, insertIndex: index });
      return;
    }
    const changes = changedValues(former.parameterValues, step.parameterValues);
    parameterChanges.push(...changes.map((change) => ({ stepIndex: index, step, ...change })));
  });
  return { added, parameterChanges };
}

function changedValues(
  former: ParameterValues,
  current: ParameterValues,
): Pick<ParameterChange, 'paramName' | 'before' | 'after'>[] {
  const old = new Map(Object.entries(former));
  const now = new Map(Object.entries(current));
  return [...new Set([...old.keys(), ...now.keys()])]
    .map((paramName) => ({ paramName, before: old.get(paramName) ?? '', after: now.get(paramName) ?? '' }))
    .filter(({ before, after }) => before !== after);
}

export interface StepAddedPayloadInput extends StepAddition {
  readonly workflowId: string;
  readonly stepCountAfter: number;
  readonly addMethod: StepAddMethod;
  readonly source: BuilderEventSource;
}

/** For `WorkflowStepAdded` and `WorkflowFirstStepAdded`. */
export const stepAddedPayload = (input: StepAddedPayloadInput): BuilderEventProperties => ({
  workflow_id: input.workflowId,
  step_type: input.step.block.id,
  block_method: input.step.block.method,
  tool_category: input.step.block.toolCategory,
  family: input.step.block.family,
  insert_index: input.insertIndex,
  step_count_after: input.stepCountAfter,
  add_method: input.addMethod,
  source: input.source,
});

export interface ParameterChangedPayloadInput {
  readonly workflowId: string;
  readonly change: ParameterChange;
  readonly source: BuilderEventSource;
}

/** For `StepParameterChanged`. */
export function parameterChangedPayload(input: ParameterChangedPayloadInput): BuilderEventProperties {
  const { stepIndex, step, paramName, before, after } = input.change;
  return {
    workflow_id: input.workflowId,
    step_index: stepIndex,
    step_type: step.block.id,
    param_name: paramName,
    param_type: step.block.parameters.find(({ name }) => name === paramName)?.type,
    became_non_empty: before.trim() === '' && after.trim() !== '',
    source: input.source,
  };
}
