import type { RunHistoryEntry } from '@orvend/core-utils';
import { countRunDocuments, documentCountOf, runHistoryVerdict } from '@orvend/core-utils';
import type { IconDefinition } from '@orvend/shared-utils';
import { faCircleCheck, faCircleXmark, faClock, faTriangleExclamation } from '@orvend/shared-utils';

/** "neutral": neither a problem nor an outcome, the run still waits to start. */
export type RunStatusTone = 'success' | 'warning' | 'error' | 'neutral';

/** How one row of the history reads, wherever it is shown. */
export interface RunStatusView {
  readonly tone: RunStatusTone;
  readonly label: string;
  readonly icon: IconDefinition;
  /** Some documents were saved; others failed, or were left when the run was stopped, and need somebody. */
  readonly partial: boolean;
}

const ICONS: Readonly<Record<RunStatusTone, IconDefinition>> = {
  success: faCircleCheck,
  warning: faTriangleExclamation,
  error: faCircleXmark,
  neutral: faClock,
};

export function runStatusView(run: RunHistoryEntry): RunStatusView {
  const { attempt } = run;
  // Before the counts, which are all zero for a run that never started.
  if (attempt) return attempt.status === 'waiting' ? view('neutral', 'Waiting') : view('warning', 'Didn’t run');
  const { type, label } = runHistoryVerdict(run);
  if (label === 'Partial') {
    return view(type, `${countRunDocuments(run).saved} of ${documentCountOf(run)} done`, needsAttention(run));
  }
  return view(type, type === 'success' ? 'Completed' : label);
}

/** A waiting run doesn't: it starts by itself, or turns into one that didn't run. */
export function needsAttention(run: RunHistoryEntry): boolean {
  if (run.attempt) return run.attempt.status !== 'waiting';
  return runHistoryVerdict(run).type !== 'success' && !isLeftToNewerRun(run);
}

/** Whatever could still be done about the run is done in another one. */
function isLeftToNewerRun({ takenUp = 0, unfinishedFiles, skipped, missingWords }: RunHistoryEntry): boolean {
  return takenUp > 0 && takenUp >= (unfinishedFiles?.count ?? 0) && !skipped && !missingWords;
}

/** "" for a run that nothing of has run again. */
export function newerRunNote({ takenUp = 0 }: RunHistoryEntry): string {
  if (takenUp === 0) return '';
  return takenUp === 1 ? '1 document is in a newer run.' : `${takenUp} documents are in a newer run.`;
}

export function triggerLabel({ trigger }: RunHistoryEntry): 'Automatic' | 'Manual' {
  return trigger === 'watch' ? 'Automatic' : 'Manual';
}

function view(tone: RunStatusTone, label: string, partial = false): RunStatusView {
  return { tone, label, icon: ICONS[tone], partial };
}
