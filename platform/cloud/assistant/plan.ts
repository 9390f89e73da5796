import type { AssistantRequest } from './assistant-request';
import { REPLIES, TOOLS } from './commands';
import type { Call } from './draft';
import { COURTESIES } from './parts';
import { DO_THAT } from './questions';
import type { Asked, QuestionRow } from './questions';
import { AFTERWARDS, IMPOSSIBLE } from './topics';
import { changeToUndo, lastChange, takeBack, withMemory } from './undo';
import { understand } from './understand';
import type { Understanding } from './understand';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  readonly question?: QuestionRow | undefined;
}

/** Steps that take something away, or lock it. In doubt they aren't even added. */
const GRAVE = /"(?:delete-pages|split-pdf|redact-pdf)"|assword"/;

/** Who asks for more than can be done may want no part of it. */
const REMOVING = /"(?:delete-pages|split-pdf|redact-pdf|unprotect-pdf)"/;
const isLeftOut = (text: string): boolean => text in IMPOSSIBLE && !(text in AFTERWARDS);

/** One rule for everything: what is clear is done, what is cheap to take back is done and told, all else is offered. */
export function planFor(asked: Asked, request: AssistantRequest): Plan {
  const understood = understand(asked, request);
  const { draft, told, doubts, question, isUnsure } = understood;
  if (question) return { calls: [], notes: told, question };
  const { calls: others, notes } = carryOut(understood, request);
  const calls = withMemory([...draft.calls, ...others], draft.lengthBefore > 0);
  const doubt = doubts.length > 0 ? [`I didn’t understand ${doubts.slice(0, 3).join(' and ')}.`] : [];
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  const isPartial = told.some(isLeftOut) && REMOVING.test(JSON.stringify(calls));
  const isSure = asked.isAgreed || (!isUnsure && !isPartial && doubts.length === 0);
  if (isSure) return { calls, notes };
  const isCheap =
    draft.lengthBefore === 0 && !isUnsure && !GRAVE.test(JSON.stringify(calls)) && !others.some(({ deed }) => deed);
  if (deeds.length === 0 || isCheap) return { calls, notes: [...notes, ...doubt] };
  return { calls: [], notes: [...notes, ...doubt, `I would ${deeds.join(', ')}.`], question: DO_THAT };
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
    const value = (kind: string): string | undefined => words.find(({ term }) => term?.kind === kind)?.term?.value;
    const [name, description] = [value('called'), value('description')];
    const change =
      command === 'undo' ? changeToUndo(request) : command === 'put-back' ? lastChange(request) : undefined;
    if (change) notes.push(...takeBack(change, draft));
    else if (command === 'clear') draft.remove(...draft.ids.flatMap((id, index) => (keeps.includes(id) ? [] : index)));
    else if (command === 'results-folder') {
      calls.push({ name: 'create_results_folder', input: name ? { name } : {}, deed: 'make a folder for the results' });
    } else if (command === 'name' && name) calls.push({ name: 'set_workflow_meta', input: { name } });
    else if (command === 'describe') calls.push({ name: 'set_workflow_meta', input: { description } });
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
