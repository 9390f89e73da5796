/*
 * Checks what remains of a run's history row once some of its documents run again in another row.
 * A small builder makes consistent rows from a few counts, and the cases compare the totals, the
 * listed results and the unfinished files after the removal. The last test covers rows that
 * vanish, and a data-file run with more results than documents.
 */
import { expect, it } from 'vitest';
import type { RunFileOutcome, RunHistoryEntry } from '../models/run-history';
import { withoutRerunFiles } from './rerun-files';

/**
 * The end is exclusive, and each name carries its document's index: names(24, 26) gives "24.pdf"
 * and "25.pdf".
 */
const names = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => `${from + i}.pdf`);

/** The first documents were saved, then some failed, and the others were never reached. */
function runOf(filesProcessed: number, succeeded: number, failed: number, listed = succeeded + failed) {
  // Failed and unreached documents both count as unfinished; at most 500 of their names are kept,
  // while the count stays complete.
  const left = names(succeeded, filesProcessed);
  const outcomeOf = (index: number): RunFileOutcome => (index < succeeded ? 'saved' : 'failed');
  // With `listed` below the total, only the last results are listed: runOf(700, 0, 700, 100) lists
  // 600 to 699 and omits 600.
  return {
    filesProcessed,
    succeeded,
    failed,
    fileResults: names(succeeded + failed - listed, succeeded + failed).map((fileName) => {
      const fileIndex = parseInt(fileName);
      return { fileIndex, fileName, outcome: outcomeOf(fileIndex), outputPaths: [] };
    }),
    ...(listed < succeeded + failed && { fileResultsOmitted: succeeded + failed - listed }),
    unfinishedFiles: { fileNames: left.slice(0, 500), count: left.length },
  } as Partial<RunHistoryEntry> as RunHistoryEntry;
}

// The counts are documents, failed, unfinished and listed results. In the last row none of the 500
// names is among the listed results, so failed stays 700 until it is capped at the 200 documents
// left.
it.each([
  ['all that failed', runOf(30, 24, 6), names(24, 30), [24, 0, undefined, 24]],
  ['some that failed', runOf(30, 24, 6), names(24, 26), [28, 4, 4, 28]],
  ['what a stopped run never reached', runOf(30, 6, 4), names(10, 30), [10, 4, 4, 10]],
  ['what failed in a stopped run', runOf(30, 6, 4), names(6, 10), [26, 0, 20, 6]],
  ['more than are listed', runOf(700, 0, 700, 100), names(0, 500), [200, 200, 200, 100]],
])('a row without %s counts the others', (_, run, gone, counts) => {
  const left = withoutRerunFiles(run, gone);
  const { filesProcessed, failed, unfinishedFiles, fileResults } = left ?? {};
  expect([filesProcessed, failed, unfinishedFiles?.count, fileResults?.length]).toEqual(counts);
  // Indexes must be renumbered from 0, because one at or past filesProcessed marks a result made
  // of several documents.
  expect(fileResults?.every(({ fileIndex, fileName }) => fileIndex < filesProcessed! && !gone.includes(fileName))).toBe(
    true,
  );
  expect(left?.rerunFiles).toEqual(gone);
});

it('nothing is left of a row whose documents all run again, unless it has results', () => {
  expect(withoutRerunFiles(runOf(4, 0, 4), names(0, 4))).toBeUndefined();
  // One template that was filled from 6 of 60 data rows.
  const filled = { ...runOf(1, 0, 0), succeeded: 6 };
  const rows = names(6, 60).map((name) => parseInt(name));
  const unfinishedFiles = { fileNames: ['0.pdf'], count: 54, dataRows: { rows, file: '' } };
  const left = withoutRerunFiles({ ...filled, unfinishedFiles }, ['0.pdf']);
  // 1 document minus 1 would give 0, but the 6 saved results keep the row alive with a count of 6.
  expect(left).toMatchObject({ filesProcessed: 6, succeeded: 6, failed: 0 });
  expect(left?.unfinishedFiles).toBeUndefined();
});
