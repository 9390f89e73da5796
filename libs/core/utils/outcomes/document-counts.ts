import type { RunHistoryEntry } from '../models/run-history';
import { reclassifiedFailures, runProblemCounts } from './failure-groups';

export interface RunDocumentCounts {
  /** With those that were saved unchanged. */
  readonly saved: number;
  readonly failed: number;
  readonly skipped: number;
  /** There was nothing to redact in them. */
  readonly unchanged: number;
}

type CountedRun = Pick<
  RunHistoryEntry,
  'filesProcessed' | 'succeeded' | 'failed' | 'skipped' | 'unchanged' | 'fileResults'
>;

/** What became of a run's documents: its own counts, without the failures that are none by their reason. */
export function countRunDocuments(run: CountedRun): RunDocumentCounts {
  const { succeeded, failed, skipped = 0, fileResults } = run;
  const harmless = reclassifiedFailures(fileResults);
  const unchanged = run.unchanged ?? unchangedAmong(run, harmless);
  return {
    saved: succeeded + unchanged,
    failed: Math.max(0, failed - unchanged - harmless.skipped),
    skipped: skipped + harmless.skipped,
    unchanged,
  };
}

function unchangedAmong(
  { filesProcessed, failed, fileResults }: CountedRun,
  harmless: ReturnType<typeof reclassifiedFailures>,
): number {
  // A merged document has one result and counts for all that went into it.
  const isMergeUnchanged = fileResults?.some(
    ({ fileIndex, failure }) => fileIndex >= filesProcessed && failure?.reasonId === 'nothing-to-redact',
  );
  return isMergeUnchanged ? failed - harmless.skipped - runProblemCounts(fileResults).failed : harmless.informational;
}
