import type { AssistantRequest } from './assistant-request';
import type { Call, Draft } from './draft';
import type { Clause } from './reading/clauses';
import { changeToUndo, takeBack } from './undo';

/** What people want of the workflow rather than of their documents, by the labels of the examples. */
type Command = (clause: Clause, draft: Draft, request: AssistantRequest) => { call?: Call; notes?: readonly string[] };

const nameIn = ({ terms }: Clause): string | undefined => terms.find(({ kind }) => kind === 'called')?.value;

const COMMANDS: Readonly<Record<string, Command>> = {
  run: () => ({ call: { name: 'run_workflow', input: {}, deed: 'run the workflow' } }),
  save: () => ({ call: { name: 'save_workflow', input: {} } }),
  'results-folder': (clause) => {
    const name = nameIn(clause);
    const deed = 'make a folder for the results';
    return { call: { name: 'create_results_folder', input: name ? { name } : {}, deed } };
  },
  name: (clause, draft) => {
    const name = nameIn(clause);
    if (name) return { call: { name: 'set_workflow_meta', input: { name } } };
    // "Name and birth date must go" names nothing.
    return draft.calls.length > 0 ? {} : { notes: ['What should the workflow be called?'] };
  },
  'start-new': (_, draft) =>
    draft.calls.length > 0
      ? {}
      : {
          notes: [
            'Tell me what should happen, beginning with “new workflow”: then this one stays as it is. To run this one once more, say “run it”.',
          ],
        },
  clear: (_, draft) => {
    if (draft.length === 0) return { notes: ['There are no steps yet.'] };
    draft.remove(...draft.ids.keys());
    return {};
  },
  undo: (_, draft, request) => {
    const change = changeToUndo(request);
    return change ? { notes: takeBack(change, draft) } : {};
  },
};
/** "Before they go into the shared folder" wants nothing. */
const ASIDE = /^(?:before|after|when|if|once|until)\b/i;
export const isCommand = ({ text, what, stance }: Clause): boolean =>
  COMMANDS[what.label] !== undefined && !ASIDE.test(text) && stance.label === 'do';

/** Carries out each kind of command once. */
export function obey(commands: readonly Clause[], draft: Draft, request: AssistantRequest): [Call[], string[]] {
  const done = [...new Map(commands.map((clause) => [clause.what.label, clause])).values()].map((clause) =>
    COMMANDS[clause.what.label]?.(clause, draft, request),
  );
  return [done.flatMap((each) => each?.call ?? []), done.flatMap((each) => each?.notes ?? [])];
}
