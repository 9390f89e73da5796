/*
 * Builds a workflow step from a library block, with `changes` laid over the defaults; calling it
 * twice with one block id gives two steps with equal ids.
 */
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';

/** A new step with its default settings, except for `changes`. */
export function step(id: string, changes: ParameterValues = {}): WorkflowStep {
  const block = getBlockById(id);
  if (!block) throw new Error(`There is no step "${id}".`);
  const defaults = Object.fromEntries(block.parameters.map(({ name, defaultValue }) => [name, defaultValue]));
  return { id: `the ${id}`, block, parameterValues: { ...defaults, ...changes } };
}
