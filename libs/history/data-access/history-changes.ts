import type { DataRowsLeft, RunAttempt, RunHistoryEntry } from '@orvend/core-utils';
import { compactRunHistoryDetail, getFileName, leaveToNewerRun } from '@orvend/core-utils';

type Runs = readonly RunHistoryEntry[];

/** Why the files of a waiting row still don't run. */
export type AttemptOutcome = Pick<RunAttempt, 'status' | 'reason' | 'blockerLine'>;

/** Answers the same list when there is nothing to change. */
export type HistoryChange = (runs: Runs) => Runs;

/** Adds a run's row, in place of its hidden one if there is one. */
export const addRun =
  (run: RunHistoryEntry): HistoryChange =>
  (runs) =>
    compactRunHistoryDetail([run, ...removeRun(run.id)(runs)]);

export const removeRun =
  (id: string): HistoryChange =>
  (runs) =>
    runs.some((run) => run.id === id) ? runs.filter((run) => run.id !== id) : runs;

export const changeRun =
  (id: string, changed: (run: RunHistoryEntry) => RunHistoryEntry): HistoryChange =>
  (runs) =>
    runs.some((run) => run.id === id) ? runs.map((run) => (run.id === id ? changed(run) : run)) : runs;

const withAttempt = (run: RunHistoryEntry, attempt: RunAttempt): RunHistoryEntry => ({
  ...run,
  filesProcessed: attempt.waitingCount,
  attempt,
});

const changeAttempt = (id: string, changed: (attempt: RunAttempt) => RunAttempt): HistoryChange =>
  changeRun(id, (run) => (run.attempt ? withAttempt(run, changed(run.attempt)) : run));

/**
 * The row that already waits for the same workflow, cause and folders: its files run from and to these. Files that run
 * with some rows of a data file wait alone, since others need them all.
 */
export function findWaiting(runs: Runs, { workflowId, attempt }: RunHistoryEntry): RunHistoryEntry | undefined {
  if (attempt?.dataRows) return undefined;
  return runs.find(
    (run) =>
      run.attempt?.status === 'waiting' &&
      run.workflowId === workflowId &&
      run.attempt.reason === attempt?.reason &&
      run.attempt.sourceFolder === attempt.sourceFolder &&
      run.attempt.destFolder === attempt.destFolder &&
      !run.attempt.dataRows,
  );
}

/** Adds the files to a row that waits for the same cause, if there is one: a row each would fill the history. */
export const addAttempt =
  (run: RunHistoryEntry): HistoryChange =>
  (runs) => {
    const { attempt: joining } = run;
    const waiting = findWaiting(runs, run);
    if (!waiting || !joining) return addRun(run)(runs);
    return changeAttempt(waiting.id, (attempt) => {
      const waitingFiles = [...new Set([...attempt.waitingFiles, ...joining.waitingFiles])];
      return {
        ...attempt,
        waitingFiles,
        // Earlier versions counted files that they didn't list.
        waitingCount: Math.max(waitingFiles.length, attempt.waitingCount, joining.waitingCount),
        ...(joining.blockerLine && { blockerLine: joining.blockerLine }),
      };
    })(runs);
  };

/** Leaves the files alone: some may have joined the row since the caller looked at it. */
export const settle = (id: string, { status, reason, blockerLine }: AttemptOutcome): HistoryChange =>
  changeAttempt(id, (attempt) => ({ ...attempt, status, reason, ...(blockerLine && { blockerLine }) }));

/** What a run has done so far. Other facts about its files stay in its hidden row. */
export const updateRunning = (run: RunHistoryEntry): HistoryChange =>
  changeRun(run.id, ({ attempt }) => ({ ...run, ...(run.attempt && { attempt: { ...attempt, ...run.attempt } }) }));

/**
 * A run has these files from now on, whoever started it, so no other row of its workflow offers them. One that makes only
 * some rows of a data file leaves them to those that need others.
 */
const takeOver =
  ({ id, workflowId, sourceFolder, attempt }: RunHistoryEntry, files: readonly string[]): HistoryChange =>
  (runs) => {
    const taken = new Set(files);
    const names = new Set(files.map(getFileName));
    const made = attempt?.dataRows && new Set(attempt.dataRows.rows);
    const isDone = (left?: DataRowsLeft) => !made || left?.rows.every((row) => made.has(row));
    return runs.flatMap((run) => {
      if (run.workflowId !== workflowId || run.id === id) return run;
      if (!isDone((run.attempt ?? run.unfinishedFiles)?.dataRows)) return run;
      if (run.attempt) return withoutFiles(run, run.attempt, taken);
      return run.sourceFolder === sourceFolder ? leaveToNewerRun(run, names) : run;
    });
  };

/** Puts the hidden row of a run that begins first. That of an automatic one may have held its files for days. */
export const beginRun =
  (run: RunHistoryEntry, files: readonly string[]): HistoryChange =>
  (runs) => {
    const left = updateRunning(run)(takeOver(run, files)(runs));
    return addRun(left.find(({ id }) => id === run.id) ?? run)(left);
  };

/** Documents of a run that another row has from now on. */
export const takeUnfinished = (id: string, names: ReadonlySet<string>): HistoryChange =>
  changeRun(id, (run) => leaveToNewerRun(run, names));

/** A documents folder has another name now: a row follows if all the files that it has left lie there. */
export const followFolder =
  (workflowId: string, from: string, to: string, names: ReadonlySet<string>): HistoryChange =>
  (runs) => {
    const follows = (run: RunHistoryEntry) =>
      run.workflowId === workflowId &&
      run.sourceFolder === from &&
      run.attempt?.status !== 'running' &&
      (run.attempt?.waitingFiles ?? run.unfinishedFiles?.fileNames)?.every((file) => names.has(getFileName(file)));
    return runs.some(follows) ? runs.map((run) => (follows(run) ? inFolder(to, run) : run)) : runs;
  };

function inFolder(sourceFolder: string, { attempt, ...run }: RunHistoryEntry): RunHistoryEntry {
  if (!attempt) return { ...run, sourceFolder };
  const waitingFiles = attempt.waitingFiles.map((file) => sourceFolder + file.slice(attempt.sourceFolder.length));
  return { ...run, sourceFolder, attempt: { ...attempt, sourceFolder, waitingFiles } };
}

/** A waiting row goes with its last file. */
function withoutFiles(
  run: RunHistoryEntry,
  attempt: RunAttempt,
  taken: ReadonlySet<string>,
): RunHistoryEntry | readonly [] {
  const waitingFiles = attempt.waitingFiles.filter((file) => !taken.has(file));
  const gone = attempt.waitingFiles.length - waitingFiles.length;
  if (gone === 0) return run;
  if (waitingFiles.length === 0) return [];
  return withAttempt(run, { ...attempt, waitingFiles, waitingCount: attempt.waitingCount - gone });
}
