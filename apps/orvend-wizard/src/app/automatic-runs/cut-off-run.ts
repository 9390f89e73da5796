import type { RunHistoryEntry } from '@orvend/core-utils';
import { getFileName, withoutRerunFiles } from '@orvend/core-utils';
import type { AttemptEntry } from './attempt-entry';
import { attemptEntry } from './attempt-entry';

/** A document that crashes the application would otherwise do so at every start. */
const MOST_CRASHES = 2;
const CRASHED_LINE = 'Ostrel Orvend crashed twice while it worked on these files.';

/** A run by hand whose end the application didn't live to see: it reads as if it had been stopped there. */
export function stoppedRun({ attempt, ...run }: AttemptEntry): RunHistoryEntry {
  const { unfinishedFiles } = run;
  const cutOffBy = attempt.endedByQuit ? 'quit' : 'crash';
  return { ...run, ...(unfinishedFiles && { unfinishedFiles: { ...unfinishedFiles, cutOffBy } }) };
}

/**
 * Such an automatic run becomes two: one that has done its files, and one that waits with the others. So each document
 * counts in one row.
 */
export function partsOf(cutOff: AttemptEntry): RunHistoryEntry[] {
  const { attempt, ...run } = cutOff;
  const finished = withoutRerunFiles(run, attempt.waitingFiles.map(getFileName));
  return [
    ...(attempt.waitingFiles.length > 0 ? [unfinishedPart(cutOff, finished !== undefined)] : []),
    ...(finished ? [finished] : []),
  ];
}

/** Its wait begins now, however long ago the files arrived. */
function unfinishedPart({ workflowId = '', workflowName, attempt }: AttemptEntry, hasDoneSome: boolean): AttemptEntry {
  // A run that got further than the one before it isn't stuck at a document.
  const before = hasDoneSome ? 0 : (attempt.crashes ?? 0);
  const crashes = attempt.endedByQuit ? 0 : before + 1;
  const files = { ...attempt, workflowId, workflowName, files: attempt.waitingFiles };
  const row =
    crashes < MOST_CRASHES
      ? attemptEntry({ ...files, reason: 'run-in-progress' }, 'waiting')
      : attemptEntry({ ...files, reason: 'needs-setup', blockerLine: CRASHED_LINE }, 'didnt-run');
  return { ...row, attempt: { ...row.attempt, crashes } };
}
