import type { AssistantRequest } from './assistant-request';
import { SURE } from './certainty';
import type { Call, Draft } from './draft';
import { nameIn } from './meaning/reader';
import type { Message } from './message';
import { textOn } from './topics';
import { changeToUndo, hasChangedSince, takeBack } from './undo';

const SAY_WHAT =
  'Tell me what should happen, beginning with “new workflow”: then this one stays as it is. To run this one once more, say “run it”.';
const NOTHING_LEFT =
  'Of what I changed last, I see nothing left to take back. If it was a password, type the old one in the step’s settings.';
const rename = (name: string): Call => ({ name: 'set_workflow_meta', input: { name }, deed: `call it “${name}”` });

/** What people want of the workflow rather than of their documents, by the labels of the examples. */
type Command = (
  draft: Draft,
  request: AssistantRequest,
  name: string | undefined,
) => { call?: Call; notes?: readonly string[]; mustShow?: boolean };

const COMMANDS: Readonly<Record<string, Command>> = {
  new: ({ calls, lengthBefore }) =>
    calls.length > 0 ? {} : { notes: [lengthBefore > 0 ? SAY_WHAT : textOn('greeting')] },
  // The steps are gone by now.
  clear: ({ lengthBefore }) => (lengthBefore === 0 ? { notes: ['There are no steps yet.'] } : {}),
  undo: (draft, request) => {
    const change = changeToUndo(request);
    if (!change) return { notes: ['I can’t find a change of mine to take back.'] };
    const mustShow = hasChangedSince(change, draft);
    const notes = takeBack(change, draft);
    const { name } = change.before;
    if (name !== change.after.name) return { call: rename(name), notes, mustShow };
    return { notes: draft.calls.length > 0 ? notes : [NOTHING_LEFT], mustShow };
  },
  name: (draft, _, name) => {
    if (name) return { call: rename(name) };
    return draft.calls.length > 0 ? {} : { notes: ['What should the workflow be called?'] };
  },
  'results-folder': (_, __, name) => {
    const deed = 'make a folder for the results';
    return { call: { name: 'create_results_folder', input: name ? { name } : {}, deed } };
  },
  // Nobody types it: it is offered.
  sort: (draft) => {
    draft.sort();
    return {};
  },
  save: () => ({ call: { name: 'save_workflow', input: {}, deed: 'save the workflow' } }),
  run: () => ({ call: { name: 'run_workflow', input: {}, deed: 'run the workflow' } }),
};

export const isCommand = (label: string): boolean => label in COMMANDS;
const commandsIn = ({ readings }: Message): string[] =>
  Object.keys(COMMANDS).filter((label) => (readings.get(label) ?? 0) > SURE);

/** Answers what has to be called and said for these, and whether the person has to see it first. */
export function obey(message: Message, draft: Draft, request: AssistantRequest): [Call[], string[], boolean] {
  const commands = commandsIn(message);
  const name = commands.some((label) => label === 'name' || label === 'results-folder')
    ? nameIn(message.text)
    : undefined;
  const done = commands.flatMap((label) => COMMANDS[label]?.(draft, request, name) ?? []);
  return [
    done.flatMap(({ call }) => call ?? []),
    done.flatMap(({ notes = [] }) => notes),
    done.some(({ mustShow }) => mustShow),
  ];
}
