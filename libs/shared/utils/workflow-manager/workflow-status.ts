import type { SavedWorkflowEntry } from './saved-workflow';
import { workflowModeOf } from './saved-workflow';

export type WorkflowStatusKind =
  'running' | 'automatic' | 'waiting' | 'paused' | 'stopped' | 'needs-setup' | 'failed' | 'manual';
export type WorkflowStatusTone = 'info' | 'success' | 'neutral' | 'warning' | 'error';

/** What every list says of a workflow, beside a dot in the colour of its tone. */
export interface WorkflowStatus {
  readonly kind: WorkflowStatusKind;
  readonly label: string;
  readonly tone: WorkflowStatusTone;
}

type RunnableFacts = Pick<SavedWorkflowEntry, 'sourceFolder' | 'destFolder' | 'stepCount'>;

export interface WorkflowStatusInput {
  readonly entry: RunnableFacts & Pick<SavedWorkflowEntry, 'mode' | 'watchEnabled' | 'watchStopped'>;
  readonly running?: boolean;
  /** The application holds the workflow's watching back, whatever its switch says. */
  readonly watchPaused?: boolean;
  /** New files wait until somebody signs in. */
  readonly signedOut?: boolean;
  readonly lastRunFailed?: boolean;
  /** The documents folder was looked at, and is missing or holds nothing that a run can read. */
  readonly sourceUnreadable?: boolean;
  /** The run checklist found something that keeps the workflow from running. */
  readonly hasBlockers?: boolean;
}

const STATUSES: Readonly<Record<WorkflowStatusKind, Omit<WorkflowStatus, 'kind'>>> = {
  running: { label: 'Running', tone: 'info' },
  'needs-setup': { label: 'Needs setup', tone: 'warning' },
  stopped: { label: 'Stopped', tone: 'warning' },
  automatic: { label: 'Runs automatically', tone: 'success' },
  waiting: { label: 'Waits for sign-in', tone: 'warning' },
  paused: { label: 'Paused', tone: 'neutral' },
  failed: { label: 'Last run failed', tone: 'error' },
  manual: { label: 'Manual', tone: 'neutral' },
};

/** Whether there are steps and both folders are chosen. Their content isn't checked. */
export function isWorkflowRunnable({ stepCount, sourceFolder, destFolder }: RunnableFacts): boolean {
  return stepCount > 0 && !!sourceFolder?.trim() && !!destFolder?.trim();
}

export function deriveWorkflowStatus(input: WorkflowStatusInput): WorkflowStatus {
  const kind = kindOf(input);
  return { kind, ...STATUSES[kind] };
}

/** The first that applies: a half-configured workflow doesn't run automatically, whatever its mode. */
function kindOf({ entry, ...facts }: WorkflowStatusInput): WorkflowStatusKind {
  if (facts.running) return 'running';
  if (!isWorkflowRunnable(entry) || facts.sourceUnreadable || facts.hasBlockers) return 'needs-setup';
  // `watchStopped` may still be set from an earlier stop, although watching is on again.
  if (entry.watchStopped && !entry.watchEnabled) return 'stopped';
  if (workflowModeOf(entry) === 'auto') {
    if (!entry.watchEnabled || facts.watchPaused) return 'paused';
    return facts.signedOut ? 'waiting' : 'automatic';
  }
  return facts.lastRunFailed ? 'failed' : 'manual';
}
