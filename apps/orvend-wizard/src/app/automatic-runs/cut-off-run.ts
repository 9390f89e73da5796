import type { RunHistoryEntry } from '@orvend/core-utils';
import { getFileName, leaveToNewerRun, unfinishedFilesFrom } from '@orvend/core-utils';
import type { AttemptEntry } from './attempt-entry';
import { attemptEntry } from './attempt-entry';

/** A document that crashes the application would otherwise do so at every start. */
const MOST_CRASHES = 2;
const CRASHED_LINE = 'Ostrel Orvend crashed twice while it worked on these files.';

/** The row of a run that doesn't go on by itself after the end of the application: it reads like that of a stopped run. */
export function stoppedRun(cutOff: AttemptEntry): RunHistoryEntry {
  if (cutOff.attempt.isStopped) return endedRun(cutOff);
  const { unfinishedFiles, ...run } = endedRun(cutOff);
  const cutOffBy = cutOff.attempt.endedByQuit ? 'quit' : 'crash';
  return { ...run, ...(unfinishedFiles && { unfinishedFiles: { ...unfinishedFiles, cutOffBy } }) };
}

/** The hidden row names what is left only by its path. */
function endedRun({ attempt: { waitingFiles, dataRows }, ...run }: AttemptEntry): RunHistoryEntry {
  if (waitingFiles.length === 0) return run;
  return { ...run, unfinishedFiles: unfinishedFilesFrom(waitingFiles.map(getFileName), dataRows) };
}

/** An automatic run that was cut off, and the row in which the files wait that it has left. */
export function partsOf(cutOff: AttemptEntry): RunHistoryEntry[] {
  const { attempt, filesProcessed, succeeded } = cutOff;
  const { waitingFiles } = attempt;
  const hasDoneSome = filesProcessed > waitingFiles.length || succeeded > 0;
  return [
    ...(waitingFiles.length > 0 ? [unfinishedPart(cutOff, hasDoneSome)] : []),
    ...(hasDoneSome ? [leaveToNewerRun(stoppedRun(cutOff), new Set(waitingFiles.map(getFileName)))] : []),
  ];
}

/** The row of the files that are left. Their wait begins now, however long ago they arrived. */
function unfinishedPart({ workflowId = '', workflowName, attempt }: AttemptEntry, hasDoneSome: boolean): AttemptEntry {
  // A run that has done some of its files isn't stuck at a document that crashes the application.
  const before = hasDoneSome ? 0 : (attempt.crashes ?? 0);
  const crashes = attempt.endedByQuit ? 0 : before + 1;
  const files = { ...attempt, workflowId, workflowName, files: attempt.waitingFiles };
  const row =
    crashes < MOST_CRASHES
      ? attemptEntry({ ...files, reason: 'run-in-progress' }, 'waiting')
      : attemptEntry({ ...files, reason: 'needs-setup', blockerLine: CRASHED_LINE }, 'didnt-run');
  return { ...row, attempt: { ...row.attempt, crashes } };
}
