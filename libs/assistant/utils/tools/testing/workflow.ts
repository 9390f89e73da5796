import { getBlockById } from '@orvend/core-utils';
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { buildDefaultParams } from '@orvend/workflow-utils';
import { OffscreenWorkflowApi } from '../offscreen-workflow';

/** A new step with these settings changed. */
export function step(blockId: string, values: ParameterValues = {}): WorkflowStep {
  const block = getBlockById(blockId);
  if (!block) throw new Error(`No block "${blockId}"`);
  return { id: crypto.randomUUID(), block, parameterValues: { ...buildDefaultParams(block), ...values } };
}

/** A step that only a later version knows. */
export const teleport: OpenedStep = {
  id: 'later',
  blockMethod: 'teleport',
  blockName: 'Teleport PDF',
  parameterValues: { secret: 'hunter2' },
};

/** A workflow with these steps, frozen so that a test fails if a tool changes them in place. */
export function workflowOf(...steps: readonly (string | OpenedStep)[]): OffscreenWorkflowApi {
  const opened = steps.map((given) => (typeof given === 'string' ? step(given) : given));
  for (const { parameterValues } of opened) Object.freeze(parameterValues);
  return new OffscreenWorkflowApi(Object.freeze(opened.map((given) => Object.freeze(given))), 'Scans', 'Of June');
}
