import type { StepRunState, WorkflowIssue } from '@orvend/core-utils';
import { IssueLevel } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { stepSummary } from '@orvend/workflow-utils';

/** What stands under a step's name. */
export interface StepLine {
  readonly text: string;
  readonly tone: 'normal' | 'warning' | 'error';
  /** Found before running, not reported by a run. */
  readonly problem: boolean;
}

export type StepStatusKind = 'running' | 'success' | 'warning' | 'failed';

export interface StepStatus {
  readonly kind: StepStatusKind;
  /** The status in words, for the icon's tooltip and for screen readers. */
  readonly words: string;
}

export interface StepCardFacts {
  readonly step: OpenedStep;
  /** Only the first is shown. */
  readonly issues: readonly WorkflowIssue[];
  readonly runState: StepRunState | undefined;
  /** Shown in place of the step's own summary. */
  readonly summary: string | undefined;
}

const NO_OUTPUT = 'Skipped — no output produced';

/** A problem stands before what a run said, and that before the summary, which is in the step's settings too. */
export function stepLine({ step, issues: [issue], runState, summary }: StepCardFacts): StepLine {
  if (issue) return { text: issue.message, tone: 'warning', problem: true };
  if (runState?.status === 'skipped') {
    return { text: runState.skipReason || NO_OUTPUT, tone: 'warning', problem: false };
  }
  if (runState?.status === 'failed' && runState.error) return { text: runState.error, tone: 'error', problem: false };
  const missing = termsFoundNowhere(runState);
  if (missing.length > 0) return { text: `Not found: ${missing.join(', ')}`, tone: 'warning', problem: false };
  const text = summary || stepSummary(step) || (step.block ? `${step.block.outputLabel} output` : '');
  return { text, tone: 'normal', problem: false };
}

/** Any document may lack some of the words; only a word that no document contains is worth a warning. */
function termsFoundNowhere(runState: StepRunState | undefined): string[] {
  if (runState?.status !== 'success') return [];
  const { misses = [], processedCount = 0 } = runState;
  return [...misses].flatMap(([term, count]) => (count >= processedCount ? term : []));
}

export function stepStatus({ runState, issues }: StepCardFacts, line: StepLine): StepStatus | undefined {
  switch (runState?.status) {
    case 'running':
      return { kind: 'running', words: 'Running...' };
    case 'success':
      return { kind: 'success', words: 'Completed' };
    case 'failed':
      return { kind: 'failed', words: runState.error || 'Failed' };
    case 'skipped':
      return { kind: 'warning', words: runState.skipReason || line.text };
    default:
      return issues.length > 0 ? { kind: 'warning', words: line.text } : undefined;
  }
}

/** The colour of the card's border: the state of a run comes before problems, and only a failed run is red. */
export function stepTone({ runState, issues }: StepCardFacts): 'error' | 'warning' | 'info' | undefined {
  switch (runState?.status) {
    case 'failed':
      return 'error';
    case 'skipped':
      return 'warning';
    case 'running':
      return 'info';
    default:
      return issues.some(({ level }) => level !== IssueLevel.INFO) ? 'warning' : undefined;
  }
}
