/*
 * Turns the checklist's blockers into what the cards of the steps show: error messages and the box
 * with a fix. Both maps are keyed by the step's index from 0, and rows without an index are
 * skipped because they belong to no single step.
 */
import type { WorkflowIssue } from '@orvend/core-utils';
import { IssueLevel } from '@orvend/core-utils';
import type { RunCheckItem, StepFixCallout } from './run-checks';

/** What each step's card says is wrong, by the step's index. */
export function stepIssues(blockers: readonly RunCheckItem[]): ReadonlyMap<number, readonly WorkflowIssue[]> {
  const issues = new Map<number, WorkflowIssue[]>();
  for (const { stepIndex, card, explanation } of blockers) {
    if (stepIndex === undefined) continue;
    const issue = { level: IssueLevel.ERROR, message: card?.line ?? explanation, stepIndex };
    // A step with several blockers keeps a message for each, in the order of the checklist.
    issues.set(stepIndex, [...(issues.get(stepIndex) ?? []), issue]);
  }
  return issues;
}

/** The box under each misplaced step, by the step's index. */
export function stepFixCallouts(blockers: readonly RunCheckItem[]): ReadonlyMap<number, StepFixCallout> {
  const callouts = new Map<number, StepFixCallout>();
  for (const { stepIndex, card, fix } of blockers) {
    // The first row with a card wins, so a step has one box at most.
    if (stepIndex === undefined || !card || callouts.has(stepIndex)) continue;
    const { consequence, fixLabel: label } = card;
    // The button does what the row's fix does, under the card's longer label. If either is absent,
    // the box has only its text.
    callouts.set(stepIndex, { consequence, ...(fix && label && { fix: { ...fix, label } }) });
  }
  return callouts;
}
