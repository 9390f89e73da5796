/*
 * Carries out the assistant's edits on the workflow store, from starting anew to adding, changing,
 * moving and removing steps. A handler resolves the block or step it needs, returns a failure if
 * that or a value is wrong, and otherwise writes to the store and answers with a snapshot taken
 * after the write.
 */
import { getBlockById, isStepOffered, UNTITLED_WORKFLOW } from '@orvend/core-utils';
import { buildDefaultParams, stepName } from '@orvend/workflow-utils';
import { applyParameters } from './apply-parameters';
import { findKnownStep, findStep } from './find-step';
import { integerInput, nameInput, textInput } from './tool-input';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed } from './tool-result';
import { answerWithWorkflow } from './workflow-snapshot';
import type { WorkflowStoreApi } from './workflow-store-api';

// The tools that change the steps. Each checks its whole input first, and answers with what the workflow is then.

export function startNewWorkflow(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  const name = nameInput(input);
  const description = textInput(input, 'description') ?? '';
  workflow.clearWorkflow();
  workflow.setWorkflowMeta({ name: name ?? UNTITLED_WORKFLOW, description });
  return answerWithWorkflow(`New workflow: ${name ?? 'Untitled'}`, workflow);
}

export function addStep(
  input: AssistantToolInput,
  workflow: WorkflowStoreApi,
  dataStepsEnabled: boolean,
): AssistantToolResult {
  const blockId = textInput(input, 'blockId') ?? '';
  // A block that isn't offered gets the same answer as an id that doesn't exist.
  const block = isStepOffered(blockId, dataStepsEnabled) ? getBlockById(blockId) : undefined;
  if (!block) {
    const error = `Unknown blockId "${blockId}". Use an id exactly as listed in the block catalog.`;
    return failed(`Unknown block: ${blockId}`, error);
  }
  // applyParameters writes into this copy, so given values replace defaults and the rest keep
  // theirs.
  const parameterValues = { ...buildDefaultParams(block) };
  const error = applyParameters(block, input['parameters'], parameterValues);
  if (error) return failed(`Add ${block.name}`, error);
  workflow.addStep({ id: crypto.randomUUID(), block, parameterValues }, integerInput(input, 'index'));
  return answerWithWorkflow(`Added step: ${block.name}`, workflow);
}

export function updateStepParameters(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  const found = findKnownStep(workflow, input);
  if ('error' in found) return failed('Update step', found.error);
  const { block } = found.step;
  // Starts empty, unlike in addStep, so parameters that weren't given stay as they are in the
  // step. Values are collected here first, and an error in one leaves the store untouched.
  const values: Record<string, string> = {};
  const error = applyParameters(block, input['parameters'], values);
  if (error) return failed(`Update ${block.name}`, error);
  for (const [name, value] of Object.entries(values)) workflow.changeStepParameter(found.index, name, value);
  return answerWithWorkflow(`Updated step: ${block.name}`, workflow);
}

export function removeStep(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  // Uses findStep and not findKnownStep, since removing a step doesn't need its block's
  // parameters.
  const found = findStep(workflow, input);
  if ('error' in found) return failed('Remove step', found.error);
  workflow.removeStep(found.index);
  return answerWithWorkflow(`Removed step: ${stepName(found.step)}`, workflow);
}

export function moveStep(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  const found = findStep(workflow, input, 'fromIndex');
  if ('error' in found) return failed('Move step', found.error);
  const last = workflow.builder.steps().length - 1;
  // A missing toIndex becomes -1 and fails the range check below. With three steps last is 2, so 0
  // to 2 pass and 3 is refused.
  const to = integerInput(input, 'toIndex') ?? -1;
  if (to < 0 || to > last) return failed('Move step', `toIndex must be between 0 and ${last}.`);
  workflow.moveStep(found.index, to);
  return answerWithWorkflow(`Moved step: ${stepName(found.step)}`, workflow);
}

export function setWorkflowMeta(input: AssistantToolInput, workflow: WorkflowStoreApi): AssistantToolResult {
  // Passes both on without the fallbacks that startNewWorkflow uses, so a missing name doesn't
  // become the untitled one.
  workflow.setWorkflowMeta({ name: nameInput(input), description: textInput(input, 'description') });
  return answerWithWorkflow('Updated workflow details', workflow);
}
