import type { OpenedStep } from '../opened-step';
import { stepHeading } from '../opened-step';
import type { RunCheckItem } from './run-checks';

/** What a row about a step says beyond its heading. */
export type StepRow = Pick<RunCheckItem, 'id' | 'severity' | 'explanation' | 'fix' | 'card'>;

/** What every row about a step has in common. */
export function aboutStep(steps: readonly OpenedStep[], stepIndex: number) {
  const blockId = steps[stepIndex]?.block?.id;
  return { icon: 'step', title: stepHeading(steps, stepIndex), stepIndex, ...(blockId && { blockId }) } as const;
}
