/*
 * Prices a workflow run in credits. Each step gets a price for one document, from its block's cost
 * mode and from whether the local engine can do it; the prices are summed over the steps, and that
 * sum is multiplied by the number of documents.
 */
import type { ExecutionMode } from '@orvend/core-utils';
import { CreditCostMode } from '@orvend/core-utils';
import { getCloudOnlyReason } from '../local-engine/local-capability';
import type { OpenedStep } from './opened-step';

export interface CreditEstimate {
  /** For the whole run. */
  readonly total: number;
  /** For one document, step by step. */
  readonly breakdown: readonly number[];
}

export function estimateCredits(
  steps: readonly OpenedStep[],
  pagesPerDocument: number,
  fileCount = 1,
  mode: ExecutionMode = 'cloud',
): CreditEstimate {
  return {
    total: estimateForBatch(steps, pagesPerDocument, fileCount, mode),
    breakdown: steps.map((step) => costOf(step, pagesPerDocument, mode)),
  };
}

export function estimateForDocument(
  steps: readonly OpenedStep[],
  pages: number,
  mode: ExecutionMode = 'cloud',
): number {
  return steps.reduce((sum, step) => sum + costOf(step, pages, mode), 0);
}

export function estimateForBatch(
  steps: readonly OpenedStep[],
  pagesPerDocument: number,
  fileCount: number,
  mode: ExecutionMode = 'cloud',
): number {
  // A negative file count is taken as 0, so the total is then 0, while the breakdown still shows
  // the prices for one document.
  return estimateForDocument(steps, pagesPerDocument, mode) * Math.max(0, fileCount);
}

function costOf(step: OpenedStep, pages: number, mode: ExecutionMode): number {
  // What the local engine can do costs nothing, though a run may still fall back to the cloud.
  if (mode !== 'cloud' && !getCloudOnlyReason(step)) return 0;
  switch (step.block?.creditCostMode) {
    case CreditCostMode.PER_PAGE:
      return Math.max(0, pages);
    case CreditCostMode.FREE:
      return 0;
    // A step without a block that gets this far lands here too and counts as one credit.
    default:
      return 1;
  }
}
