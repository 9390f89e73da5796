/*
 * Pins down the pure rules that turn file names, step outputs, stored settings and run counts into
 * the values the app works with, through tables of inputs and expected results.
 */
import { expect, it } from 'vitest';
import { phaseOfCompletedRun } from './live-run';
import { getReviewFileKind } from './review-file-kind';
import { normalizeExecutionMode } from './settings';
import { isReviewEligible } from './workflow';

// Only the last dot counts: "/scans.pdf/noext" yields ".pdf/noext", which no list holds.
it.each([
  ['/tmp/REPORT.PDF', 'pdf'],
  ['b.xlsx', 'office'],
  ['fax.tiff', 'image'],
  ['data.pdf.bin', 'other'],
  ['/scans.pdf/noext', 'other'],
  ['noext', 'other'],
])('%s is offered for review as %s', (name, kind) => {
  expect(getReviewFileKind(name)).toBe(kind);
});

it('offers a review only after a step that produces a document', () => {
  const outputs = ['file', 'fileAndBoundingBoxes', 'json', 'boundingBoxes'] as const;
  expect(outputs.map((outputType) => isReviewEligible({ block: { outputType } }))).toEqual([true, true, false, false]);
  expect(isReviewEligible({})).toBe(false);
});

// Matching is exact, so "Local" is as unknown as null.
it('reads every unknown execution mode as hybrid', () => {
  const stored = ['local', 'cloud', 'hybrid', 'Local', '', undefined, null, 1, {}];
  expect(stored.map(normalizeExecutionMode)).toEqual(['local', 'cloud', ...Array<string>(7).fill('hybrid')]);
});

// The order of the checks decides: one failure outweighs two successes, and a cancelled run
// without successes isn't a failed one.
it.each([
  [{ succeededFiles: 3, failedFiles: 0 }, 'completed'],
  [{ succeededFiles: 2, failedFiles: 0, excludedFiles: 1 }, 'completedWithIssues'],
  [{ succeededFiles: 2, failedFiles: 1, skippedFiles: 1 }, 'failed'],
  [{ succeededFiles: 0, failedFiles: 0, skippedFiles: 3 }, 'failed'],
  [{ succeededFiles: 0, failedFiles: 0, cancelled: true }, 'cancelled'],
])('a run that ended with %j is %s', (counts, phase) => {
  expect(phaseOfCompletedRun({ cancelled: false, ...counts })).toBe(phase);
});
