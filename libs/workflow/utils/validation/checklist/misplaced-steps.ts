/*
 * Finds steps that stand in the wrong place or can't share a workflow, and words both the
 * checklist row and the step's card. Each check first looks for a position that would solve the
 * problem and then offers a move. Where no move helps, `apart` names the two steps in conflict and
 * leaves out the button. Indexes count from 0, while the step numbers in a fix count from 1, so
 * every fix adds 1. `brokenChainRow` looks at the whole chain and returns a finished row, while
 * the other checks judge one step at a time and leave the step's own details to the caller.
 */
import type { BlockMethod, WorkflowStep } from '@orvend/core-utils';
import { formatLabel } from '@orvend/core-utils';
import { firstChainIncompatibility } from '../format-compatibility';
import type { OpenedStep } from '../opened-step';
import { stepName } from '../opened-step';
import { RUN_BLOCKER_MESSAGES } from '../step-blockers';
import { mustBeLastStep } from '../step-field-errors';
import { excludeEachOther, helps } from '../step-moves';
import type { StepRow } from './about-step';
import { aboutStep } from './about-step';
import type { RunCheckItem } from './run-checks';

const OUT_OF_PLACE = { id: 'step-out-of-place', severity: 'blocker' } as const;
const ONLY_ONCE: readonly BlockMethod[] = ['import-data', 'merge'];

export function afterProtect(
  steps: readonly OpenedStep[],
  step: WorkflowStep,
  protectIndex: number | undefined,
): StepRow | undefined {
  // The row belongs to the step below Protect, but the fix moves Protect itself: with
  // `protectIndex` 1, the button moves step 2.
  const protect = protectIndex === undefined ? undefined : steps[protectIndex];
  if (protectIndex === undefined || !protect) return undefined;
  const about = { id: 'step-after-protect', severity: 'blocker' } as const;
  const line = 'Runs after Protect PDF';
  if (excludeEachOther(protect, step)) return { ...about, ...apart(step, protect, line) };
  return {
    ...about,
    explanation: RUN_BLOCKER_MESSAGES.protectedFiles,
    fix: { kind: 'move-step', label: 'Move Protect last', stepNumber: protectIndex + 1 },
    card: {
      line,
      consequence:
        "Protect PDF locks your files, so the steps after it can't change them. " +
        'Move Protect PDF to the end of the workflow.',
      fixLabel: 'Move Protect PDF to the end',
    },
  };
}

/** For a second step of a kind that a workflow can have only once. */
export function repeated(
  steps: readonly OpenedStep[],
  { block: { method } }: WorkflowStep,
  index: number,
): StepRow | undefined {
  // Only the later copies get a row: with merges at indexes 0, 2 and 3, those at 2 and 3 are
  // reported. The earlier step is passed to `apart` twice so that the names match and the sentence
  // starts with "Two".
  if (!ONLY_ONCE.includes(method)) return undefined;
  const first = steps.slice(0, index).find(({ block }) => block?.method === method);
  return first && { ...OUT_OF_PLACE, ...apart(first, first, 'Can be in a workflow only once') };
}

export function notFirst({ block }: WorkflowStep, index: number): StepRow | undefined {
  // At index 2 the fix moves step 3 before step 1.
  if (block.method !== 'import-data' || index === 0) return undefined;
  const explanation = 'The other steps use its data, so it has to be the first one.';
  return {
    ...OUT_OF_PLACE,
    explanation,
    fix: { kind: 'move-step', label: 'Move first', stepNumber: index + 1, beforeStepNumber: 1 },
    card: { line: 'Has to be the first step', consequence: explanation, fixLabel: 'Move it to the top' },
  };
}

export function notLast(steps: readonly OpenedStep[], step: WorkflowStep, index: number): StepRow | undefined {
  const followers = steps.slice(index + 1);
  const [next] = followers;
  if (!next || !mustBeLastStep(step.block)) return undefined;
  const line = 'Has to be the last step';
  // A move without `beforeStepNumber` goes to the end. If that doesn't help, the sentence names
  // the first later step that excludes this one, or else the step right after it.
  if (!helps(steps, { stepNumber: index + 1 })) {
    const rival = followers.find((follower) => excludeEachOther(step, follower)) ?? next;
    return { ...OUT_OF_PLACE, ...apart(step, rival, line) };
  }
  const results = step.block.method === 'split' ? 'several files' : 'a .json file';
  const explanation = `Makes ${results} of each document, so no step can follow it. Move it to the end.`;
  return {
    ...OUT_OF_PLACE,
    explanation,
    fix: { kind: 'move-step', label: 'Move last', stepNumber: index + 1 },
    card: { line, consequence: explanation, fixLabel: 'Move it to the end' },
  };
}

/** On the first step that can't read what the steps above it write. */
export function brokenChainRow(steps: readonly OpenedStep[]): RunCheckItem | undefined {
  const broken = firstChainIncompatibility(steps);
  // There is no row when the chain holds, or when the format has no label to put into the
  // sentence.
  const type = formatLabel(broken?.inputFormat ?? '');
  const step = broken && steps[broken.stepIndex];
  if (!step || !type) return undefined;
  const { stepIndex, producerIndex } = broken;
  const about = { id: 'step-cannot-open-input', severity: 'blocker', ...aboutStep(steps, stepIndex) } as const;
  const line = `Can't open ${type} files`;
  // The places to try run from before step 1 to before the producer itself. With `stepIndex` 4 and
  // `producerIndex` 2, step 5 is tried before step 3, then 2, then 1.
  const above = steps.slice(0, producerIndex + 1).map((other, index) => ({ other, beforeStepNumber: index + 1 }));
  // Searching from the end finds the lowest place that helps, so the step moves up no further than
  // it must.
  const place = above.findLast(({ beforeStepNumber }) => helps(steps, { stepNumber: stepIndex + 1, beforeStepNumber }));
  if (!place) {
    // No place helps, so the nearest step above that excludes this one is named, or else the
    // producer. With no step above there is nobody to name, and no row.
    const rival = above.findLast(({ other }) => excludeEachOther(other, step)) ?? above.at(-1);
    return rival && { ...about, ...apart(step, rival.other, line) };
  }
  const { beforeStepNumber } = place;
  return {
    ...about,
    explanation: `Can't open ${type} files from the steps above. Move this step higher up.`,
    fix: { kind: 'move-step', label: 'Move up', stepNumber: stepIndex + 1, beforeStepNumber },
    card: {
      line,
      consequence:
        `After the steps above, your files are ${type} files, and this step can't use them. ` +
        'Move it higher up in the workflow.',
      fixLabel: 'Move it up',
    },
  };
}

/** For two steps that no order makes compatible. There is no button: the person decides which of them goes. */
function apart(step: OpenedStep, other: OpenedStep, line: string): Pick<RunCheckItem, 'explanation' | 'card'> {
  // Equal names are said once, as in "Two “Merge” steps", since quoting the same name twice would
  // read like a mistake.
  const name = stepName(step);
  const otherName = stepName(other);
  const both = name === otherName ? `Two “${name}” steps` : `“${name}” and “${otherName}”`;
  const explanation = `${both} can't stand in one workflow. Remove one of them, and build another workflow for it.`;
  return { explanation, card: { line, consequence: explanation } };
}
