import type { WorkflowStep } from '@orvend/core-utils';
import { ParameterType } from '@orvend/core-utils';

/** One row of the card that shows what a turn has added; `detail` is the first setting that says something. */
export function describeAddedStep({ block, parameterValues }: WorkflowStep): { name: string; detail: string } {
  const telling = block.parameters.find(
    ({ name, type, isHidden }) => type !== ParameterType.PASSWORD && !isHidden && parameterValues[name],
  );
  const value = telling && parameterValues[telling.name];
  if (!value) return { name: block.name, detail: block.category };
  const option = telling.options?.indexOf(value) ?? -1;
  return { name: block.name, detail: telling.optionLabels?.[option] ?? value };
}
