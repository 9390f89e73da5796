import { readSnapshot, toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantMessage, AssistantRequest, WorkflowSnapshot } from './assistant-request';
import { parseRecord, pastTurns } from './conversation';
import type { Call, Draft } from './draft';

const EDITING = /^(?:start_new_workflow|set_workflow_meta|\w+_step(?:_parameters)?)$/;

type Steps = WorkflowSnapshot['steps'];

/** What a turn has made of the workflow. */
interface Change {
  readonly before: WorkflowSnapshot;
  readonly after: WorkflowSnapshot;
}

/** What the assistant has changed last, and has not taken back since. */
export function changeToUndo(request: AssistantRequest): Change | undefined {
  let undone = 0;
  for (const { wish, messages } of pastTurns(request)) {
    const change = changeIn(messages);
    if (!change) continue;
    if (isUndo(wish)) undone += 1;
    else if (undone > 0) undone -= 1;
    else return change;
  }
  return undefined;
}

const isUndo = (wish: string): boolean => /\b(?:undo|revert|go back|take (?:it|that) back)\b/i.test(wish);

function changeIn(turn: readonly AssistantMessage[]): Change | undefined {
  const results = new Map(turn.flatMap(toolResultsOf).map(({ toolUseId, content }) => [toolUseId, content]));
  let before: WorkflowSnapshot | undefined;
  let after: WorkflowSnapshot | undefined;
  for (const { id, name, input } of turn.flatMap(toolUsesOf)) {
    const workflow = readSnapshot(parseRecord(results.get(id) ?? ''));
    if (!workflow) continue;
    const { steps } = workflow;
    const index = typeof input.index === 'number' ? input.index : steps.length - 1;
    if (name === 'start_new_workflow') before = workflow;
    // The first look at the workflow, or the first added step, tells which steps there were.
    if (!after && name === 'get_workflow_state') before = workflow;
    if (!after && name === 'add_step') before ??= { ...workflow, steps: steps.toSpliced(index, 1) };
    if (EDITING.test(name)) after = workflow;
  }
  return before && after ? { before, after } : undefined;
}

/** Reads the workflow before it is changed, so that the change can be undone later. */
export function withMemory(calls: readonly Call[]): readonly Call[] {
  const first = calls.find(({ name }) => EDITING.test(name))?.name ?? 'add_step';
  const tellsItself = ['start_new_workflow', 'add_step'].includes(first);
  return tellsItself ? calls : [{ name: 'get_workflow_state', input: {} }, ...calls];
}

/**
 * Steps stay where they can: one that was taken out and added again has lost its passwords. What the person has changed
 * since stays as well. Answers what they have to know.
 */
export function takeBack({ before: { steps: before }, after: { steps: after } }: Change, draft: Draft): string[] {
  const kept = partnersIn(blocksOf(before), blocksOf(after));
  const standing = partnersIn(blocksOf(after), draft.ids);
  const isMoved = kept.some((at, index) => kept.slice(0, index).some((other = -1) => other > (at ?? Infinity)));
  const notes: string[] = [];
  const added = standing.filter((_, index) => !kept.includes(index));
  draft.remove(...added.flatMap((was) => was ?? []));
  for (const [index, { blockId, parameters }] of before.entries()) {
    const partner = kept[index];
    if (partner === undefined) {
      draft.move(draft.add(blockId, parameters, index), index);
      if (draft.blockOf(blockId)?.params?.some(({ type }) => type === 'password')) {
        notes.push(`Type the password of “${draft.nameOf(blockId)}” again: I never see what is in its settings.`);
      }
      continue;
    }
    const was = standing[partner];
    if (was === undefined) continue;
    if (isMoved) draft.move(draft.placeNow(was), index);
    const at = draft.placeNow(was);
    const given = after[partner]?.parameters ?? {};
    const changed = Object.keys({ ...parameters, ...given }).filter(
      (name) => given[name] !== parameters[name] && draft.settingAt(at, name) === (given[name] ?? ''),
    );
    draft.update(at, Object.fromEntries(changed.map((name) => [name, parameters[name] ?? ''])));
  }
  return notes;
}

const blocksOf = (steps: Steps): string[] => steps.map(({ blockId }) => blockId);

/** For each step of a list, where one of its kind stands in another. Steps have no identity. */
function partnersIn(steps: readonly string[], others: readonly string[]): (number | undefined)[] {
  const free = [...others.keys()];
  return steps.map((id) => {
    const found = free.findIndex((index) => others[index] === id);
    return found === -1 ? undefined : free.splice(found, 1)[0];
  });
}

/** Whether somebody else has changed the steps since: then it may be that change which shall go. */
export const hasChangedSince = ({ after }: Change, draft: Draft): boolean =>
  blocksOf(after.steps).join() !== draft.ids.join();
