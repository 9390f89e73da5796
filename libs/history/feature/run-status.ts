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
  /** Some documents were saved; others failed, or were left when the run was stopped. */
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
  if (label === 'Partial') return view(type, `${countRunDocuments(run).saved} of ${documentCountOf(run)} done`, true);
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
