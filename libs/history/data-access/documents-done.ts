import type { ResultSource } from '@orvend/bridge-contract';
import type { RunAttempt, RunHistoryEntry } from '@orvend/core-utils';

/**
 * The row of a run that was cut off, with what it had saved since its row was written last. `done` may name others as
 * well.
 */
export function withDocumentsDone(run: RunHistoryEntry, done: readonly ResultSource[]): RunHistoryEntry {
  const { attempt } = run;
  if (!attempt) return run;
  const { newlyDone, waitingFiles, dataRows } = leftOf(attempt, done);
  if (newlyDone === 0) return run;
  const { stepResults = [] } = run;
  // All documents finish a step before any starts the next, so the last one has saved them.
  const last = stepResults.at(-1);
  return {
    ...run,
    succeeded: run.succeeded + newlyDone,
    ...(last && { stepResults: stepResults.with(-1, { ...last, succeeded: last.succeeded + newlyDone }) }),
    fileResultsOmitted: (run.fileResultsOmitted ?? 0) + newlyDone,
    attempt: {
      ...attempt,
      waitingFiles,
      waitingCount: attempt.waitingCount - attempt.waitingFiles.length + waitingFiles.length,
      dataRows,
    },
  };
}

type Left = Pick<RunAttempt, 'waitingFiles' | 'dataRows'> & { readonly newlyDone: number };

function leftOf(attempt: RunAttempt, done: readonly ResultSource[]): Left {
  const saved = new Set(done);
  const waitingFiles = attempt.waitingFiles.filter((file) => !saved.has(file));
  const newlyDone = attempt.waitingFiles.length - waitingFiles.length;
  const rows = done.filter((source) => typeof source !== 'string');
  const [first] = rows;
  if (!first || waitingFiles.length === 0) return { newlyDone, waitingFiles, dataRows: attempt.dataRows };

  // The run may have ended before its row in History named any.
  const wanted = attempt.dataRows?.rows ?? Array.from({ length: first.rowCount }, (_, row) => row);
  const savedRows = new Set(rows.map(({ row }) => row));
  const rowsLeft = wanted.filter((row) => !savedRows.has(row));
  const allDone = newlyDone + wanted.length - rowsLeft.length;
  // The files are needed until each row has its result.
  if (rowsLeft.length === 0) return { newlyDone: allDone, waitingFiles: [], dataRows: undefined };
  return { newlyDone: allDone, waitingFiles, dataRows: { rows: rowsLeft, file: first.file } };
}
