import type { OpenedStep } from '@orvend/workflow-utils';
import { stepName } from '@orvend/workflow-utils';
import { integerInput } from './tool-input';
import type { AssistantToolInput } from './tool-result';

/** Whether a call speaks of a step, or of where one goes, by its place in the workflow. */
export const namesPlace = (input: AssistantToolInput): boolean =>
  ['stepIndex', 'fromIndex', 'toIndex', 'index'].some((member) => integerInput(input, member) !== undefined);

/** Whether each step stands where it stood. Steps that were read anew from the list of workflows have other ids. */
export function haveSamePlaces(before: readonly OpenedStep[], now: readonly OpenedStep[]): boolean {
  const ids = new Set(now.map(({ id }) => id));
  const keyOf = before.some(({ id }) => ids.has(id)) ? ({ id }: OpenedStep) => id : stepName;
  return before.length === now.length && before.every((step, place) => keyOf(step) === keyOf(now[place] ?? step));
}
