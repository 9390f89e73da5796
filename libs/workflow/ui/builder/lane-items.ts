import { ApiFamily, findsBoxes } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { pairedStepRoles, stepName } from '@orvend/workflow-utils';

export interface LaneCard {
  readonly step: OpenedStep;
  readonly index: number;
  /** Shown in place of the step's own summary. */
  readonly summary?: string;
}

/** What is moved as a whole: one step, or a pair of steps. `index` is the place of its first step, from 0. */
export interface LaneItem {
  /** The item's first step. */
  readonly step: OpenedStep;
  readonly index: number;
  readonly size: number;
  readonly paired: boolean;
  readonly cards: readonly LaneCard[];
}

/** `count` steps are taken out at `fromIndex` and put back at `toIndex`, which counts among the remaining steps. */
export interface StepsReordered {
  readonly fromIndex: number;
  readonly toIndex: number;
  readonly count: number;
}

export function laneItems(steps: readonly OpenedStep[]): readonly LaneItem[] {
  const roles = pairedStepRoles(steps);
  return steps.flatMap((step, index) => {
    const role = roles.get(index);
    if (role === 'redact') return [];
    const partner = role === 'find' ? steps[index + 1] : undefined;
    const redact = partner && { step: partner, index: index + 1, summary: redactSummary(steps, index + 1) };
    const cards = [{ step, index }, ...(redact ? [redact] : [])];
    return [{ step, index, size: cards.length, paired: !!partner, cards }];
  });
}

/** Redact takes all that was found since the one before it, not only by the other half of its pair. */
function redactSummary(steps: readonly OpenedStep[], redact: number): string {
  const since = steps.findLastIndex(({ block }, index) => index < redact && block?.method === 'redact') + 1;
  const finders = steps.flatMap(({ block }, index) =>
    index >= since && index < redact && findsBoxes(block) ? String(index + 1) : [],
  );
  return finders.length === 1
    ? `Blacks out what step ${finders.join('')} finds`
    : `Blacks out what steps ${new Intl.ListFormat('en-GB').format(finders)} find`;
}

/** Moves the item at place `from` of the lane to place `to`. */
export function moveItem(
  items: readonly LaneItem[],
  from: number,
  to: number,
): { readonly move: StepsReordered; readonly announcement: string } | undefined {
  const item = items[from];
  if (!item || to < 0 || to >= items.length) return undefined;
  const before = items.filter((other) => other !== item).slice(0, to);
  const toIndex = before.reduce((sum, { size }) => sum + size, 0);
  const what = item.paired ? 'Find and redact' : `Step '${stepName(item.step)}'`;
  return {
    move: { fromIndex: item.index, toIndex, count: item.size },
    announcement: `${what} moved to position ${to + 1} of ${items.length}`,
  };
}

/** How often each step runs when a data file has so many rows; by the step's index. */
export function fanOutLabels(steps: readonly OpenedStep[], rowCount: number): readonly (string | undefined)[] {
  const data = steps.findIndex(({ block }) => block?.family === ApiFamily.DATA);
  if (rowCount <= 0 || data < 0) return [];
  const merge = steps.findIndex(({ block }, index) => index > data && block?.method === 'merge');
  return steps.map((_, index) => {
    if (index === data) return `${rowCount} rows → ${rowCount} outputs`;
    if (index === merge) return `merge → ${rowCount} outputs`;
    return index > Math.max(data, merge) ? '× per row' : undefined;
  });
}
