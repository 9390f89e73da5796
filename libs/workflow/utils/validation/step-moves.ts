import type { RunFixAction } from '@orvend/core-utils';
import { IssueLevel } from '@orvend/core-utils';
import { pairedStepRoles } from '../wording/step-pairs';
import { chainIncompatibilities } from './format-compatibility';
import type { OpenedStep } from './opened-step';
import { lockingProtectSteps } from './step-blockers';
import { validateWorkflow } from './workflow-validator';

/** `count` steps leave the list at `from`, and start at `to` of what remains. */
export interface StepMove {
  readonly from: number;
  readonly to: number;
  readonly count: number;
}

type MoveFix = Omit<Extract<RunFixAction, { readonly kind: 'move-step' }>, 'kind' | 'label'>;

export function movedSteps<Step>(steps: readonly Step[], { from, to, count }: StepMove): Step[] {
  return steps.toSpliced(from, count).toSpliced(to, 0, ...steps.slice(from, from + count));
}

/** Where the named step goes, with the other half of its pair; nothing when it stands there or the fix is outdated. */
export function moveForFix(
  steps: readonly OpenedStep[],
  { stepNumber, beforeStepNumber }: MoveFix,
): StepMove | undefined {
  const roles = pairedStepRoles(steps);
  const named = stepNumber - 1;
  if (!steps[named]) return undefined;
  const from = roles.get(named) === 'redact' ? named - 1 : named;
  const count = roles.get(from) === 'find' ? 2 : 1;
  const last = steps.length - count;
  let to = beforeStepNumber === undefined ? last : beforeStepNumber - 1;
  // A step never goes between the two steps of another pair.
  if (to < from && roles.get(to) === 'redact') to--;
  return to === from || to < 0 || to > last ? undefined : { from, to, count };
}

/** Whether a workflow would have fewer problems after this move. */
export function helps(steps: readonly OpenedStep[], fix: MoveFix): boolean {
  const move = moveForFix(steps, fix);
  return !!move && countProblems(movedSteps(steps, move)) < countProblems(steps);
}

/** Whether two steps have a problem with each other, whichever comes first. */
export function excludeEachOther(one: OpenedStep, other: OpenedStep): boolean {
  const alone = countProblems([one]) + countProblems([other]);
  return countProblems([one, other]) > alone && countProblems([other, one]) > alone;
}

/** Problems with a step's settings count as well: they are the same in any order. */
function countProblems(steps: readonly OpenedStep[]): number {
  const errors = validateWorkflow(steps).filter(({ level }) => level === IssueLevel.ERROR);
  const locked = lockingProtectSteps(steps).filter((protect) => protect !== undefined);
  // The validator reports only the first break in the chain.
  const furtherBreaks = chainIncompatibilities(steps).slice(1);
  return errors.length + locked.length + furtherBreaks.length;
}
