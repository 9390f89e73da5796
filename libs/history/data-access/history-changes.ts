import type { RunAttempt, RunHistoryEntry } from '@orvend/core-utils';
import { compactRunHistoryDetail } from '@orvend/core-utils';

type Runs = readonly RunHistoryEntry[];

/** Why the files of a waiting row still don't run. */
export type AttemptOutcome = Pick<RunAttempt, 'status' | 'reason' | 'blockerLine'>;

/** Answers the same list when there is nothing to change. */
export type HistoryChange = (runs: Runs) => Runs;

/** In place of the run's hidden row, if it has one. */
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

const changeAttempt = (id: string, changed: (attempt: RunAttempt) => RunAttempt): HistoryChange =>
  changeRun(id, (run) => {
    if (!run.attempt) return run;
    const attempt = changed(run.attempt);
    return { ...run, filesProcessed: attempt.waitingCount, attempt };
  });

/** The row that already waits for the same workflow and cause. */
export function findWaiting(runs: Runs, { workflowId, attempt }: RunHistoryEntry): RunHistoryEntry | undefined {
  return runs.find(
    (run) =>
      run.attempt?.status === 'waiting' && run.workflowId === workflowId && run.attempt.reason === attempt?.reason,
  );
}

/** A folder that gets a file every minute would otherwise fill the history with rows that all say the same. */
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

/** The row goes with its last file. */
export const takeFiles =
  (id: string, taken: readonly string[]): HistoryChange =>
  (runs) => {
    const attempt = runs.find((run) => run.id === id)?.attempt;
    if (!attempt) return runs;
    const gone = new Set(taken);
    const waitingFiles = attempt.waitingFiles.filter((file) => !gone.has(file));
    if (waitingFiles.length === attempt.waitingFiles.length) return runs;
    if (waitingFiles.length === 0) return removeRun(id)(runs);
    const waitingCount = attempt.waitingCount - attempt.waitingFiles.length + waitingFiles.length;
    return changeAttempt(id, () => ({ ...attempt, waitingFiles, waitingCount }))(runs);
  };
