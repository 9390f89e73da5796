import type { WorkflowStep } from '@orvend/core-utils';
import { ParameterType } from '@orvend/core-utils';
import { stepSummary } from '@orvend/workflow-utils';

/** Their stored values aren't readable, such as pages counted from 0, so the step's summary is shown instead. */
const CODED: ReadonlySet<string> = new Set(['page_index', 'pageIndices', 'piiTypes', 'boundingBox', 'permissions']);

/** One row of the card that shows what a turn has added; `detail` is the first setting that says something. */
export function describeAddedStep(step: WorkflowStep): { name: string; detail: string } {
  const { block, parameterValues } = step;
  const telling = block.parameters.find(
    ({ name, type, isHidden }) => type !== ParameterType.PASSWORD && !isHidden && parameterValues[name],
  );
  const value = telling && parameterValues[telling.name];
  if (!value) return { name: block.name, detail: block.category };
  if (CODED.has(telling.name)) return { name: block.name, detail: stepSummary(step) || block.category };
  const option = telling.options?.indexOf(value) ?? -1;
  return { name: block.name, detail: telling.optionLabels?.[option] ?? value };
}
