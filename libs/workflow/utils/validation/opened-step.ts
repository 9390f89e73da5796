import type { PersistedStep, WorkflowStep } from '@orvend/core-utils';

/** A stored step that this version doesn't know: it keeps its place and all that was stored, and never runs. */
export interface UnknownStep extends PersistedStep {
  readonly id: string;
  readonly block?: undefined;
}

/** What stands in an opened workflow. Only one whose steps are all known can run. */
export type OpenedStep = WorkflowStep | UnknownStep;

export function isKnownStep(step: OpenedStep): step is WorkflowStep {
  return step.block !== undefined;
}

/** "Step 2 · Merge PDFs"; `index` counts from 0. */
export function stepHeading(steps: readonly OpenedStep[], index: number): string {
  const step = steps[index];
  return `Step ${index + 1} · ${step ? stepName(step) : ''}`;
}

export function stepName(step: OpenedStep): string {
  return step.block ? step.block.name : unknownStepName(step);
}

/** Nobody checked these texts: either may be missing, or longer than any sentence. */
export function unknownStepName({ blockName, blockMethod }: Pick<PersistedStep, 'blockName' | 'blockMethod'>): string {
  const name = blockName || blockMethod || 'unnamed';
  return name.length > MAX_SHOWN_NAME ? `${name.slice(0, MAX_SHOWN_NAME - 1)}…` : name;
}

const MAX_SHOWN_NAME = 100;
