import type { AssistantRequest } from './assistant-request';
import { REPLIES, TOOLS } from './commands';
import type { Call } from './draft';
import { COURTESIES } from './parts';
import type { Doubt } from './reading/doubts';
import { DO_THAT, WHAT } from './questions';
import type { Asked, QuestionRow } from './questions';
import { TOUCHES_MORE } from './notes';
import { FINDERS } from './steps';
import { IMPOSSIBLE } from './topics';
import { changeToUndo, takeBack, withMemory } from './undo';
import { understand } from './understand';
import type { Understanding } from './understand';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  readonly question?: QuestionRow | undefined;
}

const UNKNOWN =
  'I can’t answer that. What is sure: your own documents stay as they are, every result is a new file in the results folder, and nothing runs before you say so.';

/** One rule for everything: what is clear or cheap to take back is done, and all else is offered. */
export function planFor(asked: Asked, request: AssistantRequest): Plan {
  const understood = understand(asked, request);
  const { draft, told, question, isUnanswered, isQuestion, isUnsure } = understood;
  // Whoever has picked an answer was understood.
  const doubts = asked.settled.length > 0 ? [] : understood.doubts;
  if (question) return { calls: [], notes: told, question };
  if (isUnanswered) return { calls: [], notes: [UNKNOWN] };
  const { calls: others, notes } = carryOut(understood, request);
  const calls = withMemory([...draft.calls, ...others], draft.lengthBefore > 0);
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  // Who asks for more than can be done, or for less, may want no part of it.
  const isImpossible = told.some((text) => text in IMPOSSIBLE);
  const isOther = isQuestion || isImpossible || told.some((text) => TOUCHES_MORE.includes(text));
  // "One of them has another password, Elm-4" changes nothing for the others.
  if (isImpossible && calls.some(({ name }) => name === 'update_step_parameters')) return { calls: [], notes: told };
  const doubt = doubts.length > 0 ? [doubtOf(doubts, deeds.length === 0)] : [];
  // Whoever agrees has read all this.
  if (asked.isAgreed && calls.length > 0) return { calls, notes: [] };
  const isClear = !isOther && ((!isUnsure && doubts.length === 0) || isCheap(calls));
  if (deeds.length > 0 && !isClear)
    return { calls: [], notes: [...notes, ...doubt, `I would ${deeds.join(', ')}.`], question: DO_THAT };
  if (calls.length + notes.length > 0) return { calls, notes: [...notes, ...doubt] };
  return { calls, notes: doubt.length > 0 ? doubt : ['I didn’t understand that.'], question: WHAT };
}

/** New steps that take nothing away can be taken back with a word, unless they lock what only a misread password opens. */
const TAKES_AWAY = ['delete-pages', 'split-pdf', 'redact-pdf', ...FINDERS];
const isCheap = (calls: readonly Call[]): boolean =>
  calls.length > 0 &&
  calls.every(
    ({ name, input: { blockId, parameters = {} } }) =>
      name === 'start_new_workflow' ||
      (name === 'add_step' &&
        !TAKES_AWAY.includes(String(blockId)) &&
        !Object.keys(parameters as object).some((setting) => /password/i.test(setting))),
  );

function doubtOf(doubts: readonly Doubt[], isAll: boolean): string {
  const deed = isAll ? doubts.find(({ isDeed }) => isDeed) : undefined;
  return deed
    ? `As far as I know, ${deed.said} isn’t possible here. I can make documents searchable or smaller, merge, split, convert, lock and redact them.`
    : `I didn’t understand ${doubts
        .slice(0, 3)
        .map(({ said }) => said)
        .join(' and ')}.`;
}

/** What should happen to the workflow itself. */
function carryOut(
  { commands, draft, keeps, told }: Understanding,
  request: AssistantRequest,
): Pick<Plan, 'calls' | 'notes'> {
  const all = new Map(commands.map(({ command, words }) => [command, words]));
  const calls: Call[] = [];
  const notes = [...told];
  for (const [command, words] of all) {
    const name = words.find(({ term }) => term?.kind === 'called')?.term?.value;
    const change = command === 'undo' ? changeToUndo(request) : undefined;
    if (change) notes.push(...takeBack(change, draft));
    else if (command === 'clear') draft.remove(...draft.ids.flatMap((id, index) => (keeps.includes(id) ? [] : index)));
    else if (command === 'results-folder') {
      calls.push({ name: 'create_results_folder', input: name ? { name } : {}, deed: 'make a folder for the results' });
    } else if (command === 'name' && name) calls.push({ name: 'set_workflow_meta', input: { name } });
    else if (command === 'explain' && draft.length === 0) notes.push(REPLIES.help ?? '');
    else if (TOOLS[command]) calls.push(TOOLS[command]);
    else {
      const isAlone =
        notes.length === 0 && draft.calls.length === 0 && [...all.keys()].every((other) => COURTESIES.includes(other));
      const isDone = command === 'start-new' && draft.calls.length > 0;
      if (!isDone && (isAlone || !COURTESIES.includes(command))) notes.push(...[REPLIES[command] ?? []].flat());
    }
  }
  return { calls, notes };
}
