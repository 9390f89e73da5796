import type { RunHistoryEntry } from '@orvend/core-utils';
import { runHistoryVerdict } from '@orvend/core-utils';
import type { IconDefinition } from '@orvend/shared-utils';
import { faCircleCheck, faCircleXmark, faClock, faTriangleExclamation } from '@orvend/shared-utils';

/** "neutral": neither a problem nor an outcome, the run still waits to start. */
export type RunStatusTone = 'success' | 'warning' | 'error' | 'neutral';

/** How one row of the history reads, wherever it is shown. */
export interface RunStatusView {
  readonly tone: RunStatusTone;
  readonly label: string;
  readonly icon: IconDefinition;
  /** Some documents failed and some were saved. */
  readonly partial: boolean;
}

const ICONS: Readonly<Record<RunStatusTone, IconDefinition>> = {
  success: faCircleCheck,
  warning: faTriangleExclamation,
  error: faCircleXmark,
  neutral: faClock,
};

export function runStatusView(run: RunHistoryEntry): RunStatusView {
  const { attempt, failed, succeeded, filesProcessed } = run;
  // Before the counts, which are all zero for a run that never started.
  if (attempt) return attempt.status === 'waiting' ? view('neutral', 'Waiting') : view('warning', 'Didn’t run');
  if (failed > 0 && succeeded > 0) return view('warning', `${succeeded} of ${filesProcessed} done`, true);
  const { type, label } = runHistoryVerdict(run);
  return view(type, type === 'success' ? 'Completed' : label);
}

/** A waiting run doesn't: it starts by itself, or turns into one that didn't run. */
export function needsAttention(run: RunHistoryEntry): boolean {
  return run.attempt ? run.attempt.status !== 'waiting' : runHistoryVerdict(run).type !== 'success';
}

export function triggerLabel({ trigger }: RunHistoryEntry): 'Automatic' | 'Manual' {
  return trigger === 'watch' ? 'Automatic' : 'Manual';
}

function view(tone: RunStatusTone, label: string, partial = false): RunStatusView {
  return { tone, label, icon: ICONS[tone], partial };
}
