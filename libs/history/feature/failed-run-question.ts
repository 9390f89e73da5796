import type { AssistantFixOffer, AssistantRunContext } from '@orvend/assistant-utils';
import type { PersistedStep, RunFailureGroup, RunHistoryEntry } from '@orvend/core-utils';
import { currentBlockName } from '@orvend/core-utils';
import { fixForSteps } from './run-actions';

const UNPROTECT = 'Unprotect PDF';

/** Tells the assistant what it may read about the run. */
export const runContextOf = (run: RunHistoryEntry, workflowId: string): AssistantRunContext => ({
  runId: run.id,
  workflowId,
  workflowName: run.workflowName,
  logPath: run.logPath,
});

/** What the person asks the assistant about a run: every reason in the words that stand on its page. */
export function failedRunQuestion({ workflowName }: RunHistoryEntry, groups: readonly RunFailureGroup[]): string {
  return [
    `My workflow "${workflowName}" had files that didn't go through:`,
    ...groups.flatMap(byStep).map(lineOf),
    'Can you explain why, and tell me how to fix it?',
  ].join('\n');
}

/** Documents may share a reason and yet have failed at different steps. */
function byStep(group: RunFailureGroup): RunFailureGroup[] {
  const steps = new Set(group.files.map(({ stepIndex }) => stepIndex));
  return [...steps].map((step) => ({ ...group, files: group.files.filter(({ stepIndex }) => stepIndex === step) }));
}

function lineOf({ outcome, title, files }: RunFailureGroup): string {
  const [first] = files;
  const count = files.length === 1 ? '1 file' : `${files.length} files`;
  const verb = outcome === 'failed' ? 'failed' : files.length === 1 ? 'was skipped' : 'were skipped';
  const name = first?.stepName ? ` (${currentBlockName(first.stepName)})` : '';
  const step = first?.stepIndex === undefined ? '' : ` at step ${first.stepIndex + 1}${name}`;
  const message = first?.detail ? ` The recorded message was: "${first.detail}"` : '';
  return `- ${count} ${verb}${step}: ${title}.${message}`;
}

/** The step that mends what most documents failed by, if a step can do that; placed in the workflow as it is now. */
export function fixOfferFor(
  { key, fix, files: [file] }: RunFailureGroup,
  workflowId: string,
  steps: readonly PersistedStep[],
): AssistantFixOffer | null {
  const current = fix && file && fixForSteps(fix, file, steps);
  if (current?.kind !== 'add-step' || !current.blockName) return null;
  const { blockName, beforeStepNumber } = current;
  return {
    id: `${key}:${workflowId}`,
    heading: 'FIX AND RETRY',
    title: beforeStepNumber === undefined ? `Add ${blockName}` : `Add ${blockName} before step ${beforeStepNumber}`,
    blockName,
    workflowId,
    ...(blockName === UNPROTECT && { detail: "You'll need their password" }),
    ...(beforeStepNumber !== undefined && { beforeStepNumber }),
  };
}
