import type { WorkflowStep } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { isKnownStep } from '@orvend/workflow-utils';
import { integerInput } from './tool-input';
import type { AssistantToolInput } from './tool-result';
import type { WorkflowStoreApi } from './workflow-store-api';

type Found<Step extends OpenedStep> = { readonly index: number; readonly step: Step } | { readonly error: string };

/** The step that a call speaks of, or the sentence that says why there is none. */
export function findStep(
  { builder }: WorkflowStoreApi,
  input: AssistantToolInput,
  member = 'stepIndex',
): Found<OpenedStep> {
  const steps = builder.steps();
  const index = integerInput(input, member);
  const step = index === undefined ? undefined : steps[index];
  if (index !== undefined && step) return { index, step };
  const { length } = steps;
  if (length === 0) return { error: 'The workflow has no steps yet.' };
  return { error: `Invalid stepIndex ${index}. The workflow has ${length} step(s), indices 0-${length - 1}.` };
}

/** Like `findStep`, for tools that change the step's settings. Unknown steps are refused. */
export function findKnownStep(workflow: WorkflowStoreApi, input: AssistantToolInput): Found<WorkflowStep> {
  const found = findStep(workflow, input);
  if ('error' in found) return found;
  const { index, step } = found;
  return isKnownStep(step)
    ? { index, step }
    : { error: "This version of the app doesn't know this step. It can only be moved or removed." };
}
