import { reclassifiedFailures, runProblemCounts } from '@orvend/core-utils';
import type { RunBannerInput } from './run-banner-input';

export interface DocumentCounts {
  /** With a data file there are more results than documents that went in. */
  readonly total: number;
  /** With those that were saved unchanged. */
  readonly saved: number;
  readonly failed: number;
  readonly skipped: number;
  /** There was nothing to redact in them. */
  readonly unchanged: number;
  /** What "run the rest" runs: a document that was skipped or left out would only be so again. */
  readonly left: number;
}

/** The run's own counts, without the failures that are none by their reason. */
export function countDocuments({
  summary,
  fileResults,
}: Pick<RunBannerInput, 'summary' | 'fileResults'>): DocumentCounts {
  const { totalFiles, dataRows = totalFiles, succeededFiles, failedFiles, skippedFiles, excludedFiles } = summary;
  const harmless = reclassifiedFailures(fileResults);
  // A merged document has one result and counts for all that went into it.
  const isMergeUnchanged = fileResults?.some(
    ({ fileIndex, failure }) => fileIndex >= totalFiles && failure?.reasonId === 'nothing-to-redact',
  );
  const unchanged = isMergeUnchanged
    ? failedFiles - harmless.skipped - runProblemCounts(fileResults).failed
    : harmless.informational;
  const saved = succeededFiles + unchanged;
  const skipped = skippedFiles + harmless.skipped;
  const failed = Math.max(0, failedFiles - unchanged - harmless.skipped);
  return {
    total: Math.max(dataRows, saved + failed + skipped + excludedFiles),
    saved,
    failed,
    skipped,
    unchanged,
    left: Math.max(0, dataRows - saved - skipped - excludedFiles),
  };
}
