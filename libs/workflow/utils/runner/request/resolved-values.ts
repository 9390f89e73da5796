import type { ParameterValues, WorkflowStep, WorkflowVariables } from '@orvend/core-utils';
import { ParameterType, StepFailureKind } from '@orvend/core-utils';
import { StepFailureError } from '../failures';
import { hasUnresolved, resolveAllParams } from './template-variables';

/** A step's values with one data row filled in; fails when the row doesn't have what they ask for. */
export function resolveStepValues(step: WorkflowStep, variables: WorkflowVariables): ParameterValues {
  const passwords = new Set(
    step.block.parameters.filter(({ type }) => type === ParameterType.PASSWORD).map(({ name }) => name),
  );
  const resolved = resolveAllParams(step.parameterValues, variables);
  for (const [name, value] of Object.entries(resolved)) {
    if (hasUnresolved(value)) {
      const shown = passwords.has(name) ? '' : `: ${value}`;
      const hint = 'Check that all {{variables}} match columns in the Import data source.';
      throw unresolved(`Unresolved variable in parameter "${name}"${shown}. ${hint}`);
    }
    // Without its password the file would come out open to everybody.
    if (passwords.has(name) && value.trim() === '' && step.parameterValues[name]?.trim()) {
      throw unresolved(`The data row has no value for the parameter "${name}".`);
    }
  }
  return resolved;
}

const unresolved = (message: string) =>
  new StepFailureError(StepFailureKind.CONFIG_INVALID, message, 'unresolved-variable');
