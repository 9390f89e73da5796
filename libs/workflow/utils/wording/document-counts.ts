import type { RunDocumentCounts } from '@orvend/core-utils';
import { countRunDocuments } from '@orvend/core-utils';
import type { RunBannerInput } from './run-banner-input';

export interface DocumentCounts extends RunDocumentCounts {
  /** With a data file there are more results than documents that went in. */
  readonly total: number;
  /** What "run the rest" runs: a document that was skipped or left out would only be so again. */
  readonly left: number;
}

export function countDocuments({
  summary,
  ...recorded
}: Pick<RunBannerInput, 'summary' | 'fileResults' | 'unchanged'>): DocumentCounts {
  const { totalFiles, dataRows = totalFiles, excludedFiles } = summary;
  const counts = countRunDocuments({
    ...recorded,
    filesProcessed: totalFiles,
    succeeded: summary.succeededFiles,
    failed: summary.failedFiles,
    skipped: summary.skippedFiles,
  });
  const { saved, failed, skipped } = counts;
  return {
    ...counts,
    total: Math.max(dataRows, saved + failed + skipped + excludedFiles),
    left: Math.max(0, dataRows - saved - skipped - excludedFiles),
  };
}
