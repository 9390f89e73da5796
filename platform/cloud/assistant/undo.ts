import { readSnapshot, toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantMessage, AssistantRequest, WorkflowSnapshot } from './assistant-request';
import { parseRecord, pastTurns } from './conversation';
import type { Call, Draft } from './draft';

const EDITING = ['start_new_workflow', 'add_step', 'update_step_parameters', 'remove_step', 'move_step'];

type Steps = WorkflowSnapshot['steps'];

/** What a turn has made of the steps. */
interface Change {
  readonly before: Steps;
  readonly after: Steps;
}

/**
 * What the assistant has changed last, and has not taken back since. None when the person has changed the steps
 * themselves: going back would undo that as well.
 */
export function changeToUndo(request: AssistantRequest): Change | undefined {
  let undone = 0;
  for (const { wish, messages } of pastTurns(request)) {
    const change = changeIn(messages);
    if (!change) continue;
    if (isUndo(wish)) undone += 1;
    else if (undone > 0) undone -= 1;
    else return stillStands(change, request);
  }
  return undefined;
}

const isUndo = (wish: string): boolean => /\b(?:undo|revert|go back|take (?:it|that) back)\b/i.test(wish);

const blocksOf = (steps: Steps): string => steps.map(({ blockId }) => blockId).join();

const stillStands = (change: Change, { currentWorkflow }: AssistantRequest): Change | undefined =>
  blocksOf(change.after) === blocksOf(currentWorkflow.steps) ? change : undefined;

function changeIn(turn: readonly AssistantMessage[]): Change | undefined {
  const results = new Map(turn.flatMap(toolResultsOf).map(({ toolUseId, content }) => [toolUseId, content]));
  let before: Steps | undefined;
  let after: Steps | undefined;
  for (const { id, name, input } of turn.flatMap(toolUsesOf)) {
    const steps = readSnapshot(parseRecord(results.get(id) ?? ''))?.steps;
    if (!steps) continue;
    const index = typeof input.index === 'number' ? input.index : steps.length - 1;
    if (name === 'start_new_workflow') before ??= steps;
    // The first look at the workflow, or the first added step, tells which steps there were.
    if (!after && name === 'get_workflow_state') before = steps;
    if (!after && name === 'add_step') before ??= steps.toSpliced(index, 1);
    if (EDITING.includes(name)) after = steps;
  }
  return before && after ? { before, after } : undefined;
}

/** Reads the workflow before it is changed, so that the change can be undone later. */
export function withMemory(calls: readonly Call[], stood: boolean): readonly Call[] {
  const first = calls.find(({ name }) => EDITING.includes(name))?.name;
  const tellsItself = first === undefined || first === 'add_step' || !stood;
  return tellsItself ? calls : [{ name: 'get_workflow_state', input: {} }, ...calls];
}

/**
 * Steps stay where they can: one that was taken out and added again has lost its passwords. Answers what the person has
 * to know about those.
 */
export function takeBack(change: Change, draft: Draft): string[] {
  const { before, after } = change;
  const partners = partnersIn(change);
  const notes: string[] = [];
  for (let index = after.length - 1; index >= 0; index -= 1) if (!partners.includes(index)) draft.remove(index);
  for (const [index, { blockId, parameters }] of before.entries()) {
    const was = partners[index];
    if (was === undefined) {
      draft.move(draft.add(blockId, parameters, index), index);
      if (draft.blockOf(blockId)?.params?.some(({ type }) => type === 'password')) {
        notes.push(`Type the password of “${draft.nameOf(blockId)}” again: I never see what is in its settings.`);
      }
      continue;
    }
    draft.move(draft.placeNow(was), index);
    // Only what the assistant has changed goes back: what the person has set since stays.
    const changed = Object.entries(parameters).filter(([name, value]) => after[was]?.parameters[name] !== value);
    const added = Object.keys(after[was]?.parameters ?? {}).filter((name) => parameters[name] === undefined);
    draft.update(index, { ...Object.fromEntries(changed), ...Object.fromEntries(added.map((name) => [name, ''])) });
  }
  return notes;
}

/** For each step that there was, where one of its kind stands now. Steps have no identity. */
function partnersIn({ before, after }: Change): (number | undefined)[] {
  const free = [...after.keys()];
  return before.map(({ blockId }) => {
    const found = free.findIndex((index) => after[index]?.blockId === blockId);
    return found === -1 ? undefined : free.splice(found, 1)[0];
  });
}
