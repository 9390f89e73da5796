import type { ApiBlock } from '@orvend/core-utils';
import { findsBoxes, getBlockById } from '@orvend/core-utils';
import type { OpenedStep } from '../validation/opened-step';

/** One entry of the step library that adds two steps: one that finds things, and Redact PDF straight after it. */
export interface StepPair {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** Its settings open on adding: they decide what gets blacked out. */
  readonly find: ApiBlock;
  readonly then: ApiBlock;
}

export const STEP_PAIRS: readonly StepPair[] = [
  {
    id: 'redact-personal-information',
    name: 'Redact personal information',
    description: 'Finds names, emails, card numbers and more, then blacks them out',
    find: getBlockById('extract-pii'),
  },
  {
    id: 'redact-specific-words',
    name: 'Redact specific words',
    description: 'Finds the words you list, then blacks them out',
    find: getBlockById('extract-text-bounding-boxes'),
  },
].map((pair) => ({ ...pair, then: getBlockById('redact-pdf') }));

/** Blocks that the library offers in pairs only. */
export const PAIRED_STEP_IDS: ReadonlySet<string> = new Set(STEP_PAIRS.flatMap(({ find, then }) => [find.id, then.id]));

/** Tells the id of a pair from that of a block in what a drag from the library carries. */
export const PAIR_DRAG_PREFIX = 'pair:';

export function getStepPair(id: string): StepPair | undefined {
  return STEP_PAIRS.find((pair) => pair.id === id);
}

export function pairFromDragId(payload: string): StepPair | undefined {
  return payload.startsWith(PAIR_DRAG_PREFIX) ? getStepPair(payload.slice(PAIR_DRAG_PREFIX.length)) : undefined;
}

/** What a step is to the pair that it belongs to. */
export type PairRole = 'find' | 'redact';

/** The role of every step that is half of a pair. It follows from the order of the steps alone and is never stored. */
export function pairedStepRoles(steps: readonly OpenedStep[]): ReadonlyMap<number, PairRole> {
  const roles = new Map<number, PairRole>();
  steps.forEach(({ block }, index) => {
    if (block?.method === 'redact' && findsBoxes(steps[index - 1]?.block)) {
      roles.set(index - 1, 'find').set(index, 'redact');
    }
  });
  return roles;
}
