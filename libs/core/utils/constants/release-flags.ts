import type { BlockId } from '../models/block';
import type { ThemePreference } from '../models/settings';
import type { WorkflowStep } from '../models/workflow';

// Each switch hides a finished feature; what people stored for it is kept and carried along.
export const DATA_STEPS_ENABLED: boolean = false;
export const PAUSE_FOR_REVIEW_ENABLED: boolean = false;
export const MERGE_ORDER_REVIEW_ENABLED: boolean = false;
/** The host has its own copy, for the colour of the window before the page exists. */
export const DARK_MODE_ENABLED: boolean = false;

/** The steps that read or write data. The two Find steps that feed Redact are not among them. */
export const DATA_STEP_IDS: readonly string[] = [
  'import-data',
  'extract-invoice',
  'extract-tables',
  'extract-form-fields',
  'extract-pdf-properties',
] satisfies readonly BlockId[];

/** Whether people and the assistant may add this block; saved steps of it run either way. */
export function isStepOffered(blockId: string, dataStepsEnabled = DATA_STEPS_ENABLED): boolean {
  return dataStepsEnabled || !DATA_STEP_IDS.includes(blockId);
}

export function pausesForReview(
  step: Pick<WorkflowStep, 'pauseForReview'>,
  pauseForReviewEnabled = PAUSE_FOR_REVIEW_ENABLED,
): boolean {
  return pauseForReviewEnabled && step.pauseForReview === true;
}

export function reviewsMergeOrder(
  step: Pick<WorkflowStep, 'reviewMergeOrder'>,
  mergeOrderReviewEnabled = MERGE_ORDER_REVIEW_ENABLED,
): boolean {
  return mergeOrderReviewEnabled && step.reviewMergeOrder === true;
}

export function resolvedTheme(
  preference: ThemePreference,
  systemIsDark: boolean,
  darkModeEnabled = DARK_MODE_ENABLED,
): 'light' | 'dark' {
  const dark = preference === 'dark' || (preference === 'system' && systemIsDark);
  return darkModeEnabled && dark ? 'dark' : 'light';
}
