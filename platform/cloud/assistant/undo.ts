import { readSnapshot, toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantRequest, WorkflowSnapshot } from './assistant-request';
import { parseRecord, textOf } from './conversation';

const EDITING = ['update_step_parameters', 'remove_step', 'move_step'];

/**
 * Where the steps stand that the assistant added in its last turn, the last one first. None when it did more than adding,
 * or when the person has changed the steps since: no tool brings back what was there before.
 */
export function stepsAddedLast({ messages, currentWorkflow }: AssistantRequest): number[] {
  const before = messages.slice(0, -1);
  const turn = before.slice(before.findLastIndex((message) => message.role === 'user' && textOf(message) !== '') + 1);
  const calls = turn.flatMap(toolUsesOf);
  if (calls.some(({ name }) => EDITING.includes(name))) return [];

  const results = new Map(turn.flatMap(toolResultsOf).map(({ toolUseId, content }) => [toolUseId, content]));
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
  return blocksOf(latest) === blocksOf(currentWorkflow) ? added.sort((a, b) => b - a) : [];
}
