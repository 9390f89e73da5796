import { readSnapshot, toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantRequest, WorkflowSnapshot } from './assistant-request';
import { lastTurnOf, parseRecord } from './conversation';
import type { Call } from './draft';
import type { Values } from './steps';

const EDITING = ['update_step_parameters', 'remove_step', 'move_step'];

/**
 * Where the steps stand that the assistant added in its last turn, the last one first. None when it did more than adding,
 * or when the person has changed the steps since: no tool brings back what was there before.
 */
export function stepsAddedLast(request: AssistantRequest): number[] {
  const turn = lastTurnOf(request);
  const calls = turn.flatMap(toolUsesOf);
  if (calls.some(({ name }) => EDITING.includes(name))) return [];

  const results = resultsIn(turn);
  let added: number[] = [];
  let latest: WorkflowSnapshot | undefined;
  for (const { id, name, input } of calls) {
    const snapshot = readSnapshot(parseRecord(results.get(id) ?? ''));
    if (name !== 'add_step' || !snapshot) continue;
    const index = typeof input.index === 'number' ? input.index : snapshot.steps.length - 1;
    added = [...added.map((other) => (other >= index ? other + 1 : other)), index];
    latest = snapshot;
  }
  const blocksOf = (workflow?: WorkflowSnapshot): string =>
    (workflow?.steps ?? []).map(({ blockId }) => blockId).join();
  return blocksOf(latest) === blocksOf(request.currentWorkflow) ? added.sort((a, b) => b - a) : [];
}

/** Has the application tell what stands there before steps are taken out, for somebody who wants them back. */
export const withMemory = (calls: readonly Call[]): readonly Call[] =>
  calls.some(({ name }) => name === 'remove_step') ? [{ name: 'get_workflow_state', input: {} }, ...calls] : calls;

interface LostStep {
  readonly id: string;
  readonly values: Values;
  readonly index: number;
}

/** What the last turn has taken out, as it was, the first step first. */
export function stepsTakenOutLast(request: AssistantRequest): LostStep[] {
  const turn = lastTurnOf(request);
  const results = resultsIn(turn);
  let standing: LostStep[] = [];
  const lost: LostStep[] = [];
  for (const { id, name, input } of turn.flatMap(toolUsesOf)) {
    if (name === 'get_workflow_state') {
      const steps = readSnapshot(parseRecord(results.get(id) ?? ''))?.steps ?? [];
      standing = steps.map(({ blockId, parameters }, index) => ({ id: blockId, values: parameters, index }));
    } else if (name === 'remove_step') lost.push(...standing.splice(Number(input.stepIndex), 1));
    else break;
  }
  return lost.sort((a, b) => a.index - b.index);
}

const resultsIn = (turn: AssistantRequest['messages']): Map<string, string> =>
  new Map(turn.flatMap(toolResultsOf).map(({ toolUseId, content }) => [toolUseId, content]));
