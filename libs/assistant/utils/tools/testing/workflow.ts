import { getBlockById } from '@orvend/core-utils';
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { buildDefaultParams } from '@orvend/workflow-utils';
import { OffscreenWorkflowApi } from '../offscreen-workflow';

/** A step as it is after it was added, and was given these values. */
export function step(blockId: string, values: ParameterValues = {}): WorkflowStep {
  const block = getBlockById(blockId);
  if (!block) throw new Error(`No block "${blockId}"`);
  return { id: crypto.randomUUID(), block, parameterValues: { ...buildDefaultParams(block), ...values } };
}

/** What a later version has stored. */
export const teleport: OpenedStep = {
  id: 'later',
  blockMethod: 'teleport',
  blockName: 'Teleport PDF',
  parameterValues: { secret: 'hunter2' },
};

/** Nothing in it can be changed in place. */
export function workflowOf(...steps: readonly (string | OpenedStep)[]): OffscreenWorkflowApi {
  const opened = steps.map((given) => (typeof given === 'string' ? step(given) : given));
  for (const { parameterValues } of opened) Object.freeze(parameterValues);
  return new OffscreenWorkflowApi(Object.freeze(opened.map((given) => Object.freeze(given))), 'Scans', 'Of June');
}
