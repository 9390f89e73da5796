import { firstChainIncompatibility } from '../validation/format-compatibility';
import type { OpenedStep } from '../validation/opened-step';
import type { BuilderEventProperties } from './builder-events';

/** Bounds the size of the event. */
export const MAX_TRACKED_CHAIN_STEPS = 40;

export interface StructureSnapshot {
  /** For `WorkflowStructureSaved`. */
  readonly properties: BuilderEventProperties;
  /** The very text that is sent, to be compared with the next one. */
  readonly chain: string;
}

/** What a workflow is made of: the ids of its blocks, and whether each can read what the one before it writes. */
export function structureSnapshot(workflowId: string, steps: readonly OpenedStep[]): StructureSnapshot {
  const tracked = steps.slice(0, MAX_TRACKED_CHAIN_STEPS);
  const chain = tracked.map(({ block }) => block?.id ?? 'unknown').join('>');
  const incompatibility = firstChainIncompatibility(steps);
  const properties = {
    workflow_id: workflowId,
    step_count: steps.length,
    step_chain: chain,
    chain_truncated: steps.length > MAX_TRACKED_CHAIN_STEPS,
    chain_compatible: !incompatibility,
    ...(incompatibility && {
      incompatible_step_index: incompatibility.stepIndex,
      incompatible_reason: incompatibility.rejection.kind,
    }),
  };
  return { properties, chain };
}
