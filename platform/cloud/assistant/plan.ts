import type { AssistantRequest } from './assistant-request';
import { callFor, isCourtesy, replyTo } from './commands';
import type { Command } from './commands';
import { Draft } from './draft';
import type { Call } from './draft';
import { planSettings, planStep } from './plan-steps';
import { REDACT_WHAT } from './questions';
import type { QuestionRow } from './questions';
import { termsIn } from './reading/terms';
import { personalDataIn } from './reading/personal-data';
import { nameAfter } from './reading/names';
import { ALL, editSteps } from './step-edits';
import { arrange } from './step-order';
import { stepsAddedLast } from './undo';
import { readWish } from './wish';
import type { Intent, StepIntent, Wish } from './wish';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  /** Two readings are possible; the answer takes the place of this part of the request. */
  readonly open?: { readonly question: QuestionRow; readonly start: number; readonly end: number };
}

/** Turns what a person wrote into tool calls. */
export function planFor(text: string, request: AssistantRequest, mayAsk = true): Plan {
  const wish = readWish(text);
  const open = mayAsk ? questionAmong(wish.intents) : undefined;
  if (open) return { calls: [], notes: [], open };

  const draft = new Draft(request);
  const fresh = wish.intents.find((intent) => intent.kind === 'command' && intent.command === 'start-new');
  const wishes = wish.intents.filter(({ kind, denied }) => kind === 'step' && !denied);
  if (fresh && wishes.length === 0 && draft.length === 0) return { calls: [], notes: ['What should it do?'] };
  const needsStart = fresh !== undefined || (wishes.length > 0 && draft.isBlank);
  if (needsStart) draft.clear();

  const notes = [...planSteps(text, wish, draft), ...planCommands(wish.intents, request, draft)];
  if (draft.calls.length === 0 && notes.length === 0 && !planSettings(text, draft)) {
    if (wish.intents.some(({ denied }) => denied)) notes.push('All right, I leave that out.');
  }
  // Nothing is left of a wish that was taken back in the same breath.
  if (needsStart && !fresh && draft.length === 0) return { calls: [], notes };
  const name = nameAfter(fresh?.text ?? '', /\b(?:called|named)\b/i) ?? draft.title;
  const start = needsStart ? [{ name: 'start_new_workflow', input: { name } }] : [];
  return { calls: [...start, ...draft.calls], notes: [...new Set(notes)] };
}

/** What should happen to the documents, and to the steps that stand. */
function planSteps(text: string, { clauses, intents }: Wish, draft: Draft): string[] {
  const settled = editSteps(clauses, draft);
  const left = intents.filter(({ clause }) => settled.get(clause) !== ALL);
  const notes = left.flatMap((intent) => {
    if (intent.kind === 'definition') return [`“${draft.nameOf(intent.row.id)}” ${intent.row.does}.`];
    return intent.kind === 'impossible' ? [`There is no step that ${intent.deed}.`] : [];
  });
  const steps = left
    .filter((intent) => intent.kind === 'step')
    .filter(({ clause, row }) => settled.get(clause) !== row.id)
    // "Only on page 3" belongs to the step that stands.
    .filter(({ row, isName }) => !isName || !row.topic || !planSettings(text, draft, row.topic));
  const placed = arrange(joined(steps, text), (id) => draft.indexOf(id) !== -1);
  return [...notes, ...placed.flatMap((step) => planStep(step, draft))];
}

/** What should happen to the workflow. Nothing runs because somebody asks what happens "when I run it". */
function planCommands(intents: readonly Intent[], request: AssistantRequest, draft: Draft): string[] {
  const commands = new Map<Command, string>();
  for (const intent of intents) {
    const isMeant = !intent.denied && ['next', 'and'].includes(intent.clause.joint);
    if (intent.kind === 'command' && isMeant) commands.set(intent.command, intent.text);
  }
  // A run tells by itself what became of it.
  if (commands.has('run')) commands.delete('explain-failure');
  return [...commands].flatMap(([command, text]) => {
    const before = draft.calls.length;
    if (command === 'clear') draft.removeAll();
    if (command === 'undo') for (const index of stepsAddedLast(request)) draft.remove(index);
    const call = callFor(command, text);
    if (call) draft.call(call.name, call.input);
    const needsReply = draft.calls.length === before && (!isCourtesy(command) || intents.length === 1);
    return needsReply ? replyTo(command) : [];
  });
}

function questionAmong(intents: readonly Intent[]): Plan['open'] {
  const isCertain = intents.some(({ kind, denied }) => kind !== 'question' && !denied);
  const pressing = intents.find((intent) => intent.kind === 'question' && intent.question.isPressing);
  if (pressing?.kind === 'question') return { question: pressing.question, start: pressing.start, end: pressing.end };
  for (const intent of intents) {
    const { start, end, text, denied } = intent;
    if (denied) continue;
    if (intent.kind === 'question' && !isCertain) return { question: intent.question, start, end };
    const isVague = intent.kind === 'step' && intent.row.id === 'redact-pdf' && !personalDataIn(text) && !termsIn(text);
    if (isVague) return { question: REDACT_WHAT, start, end };
  }
  return undefined;
}

/** One wish may be said twice: "put a password on them, the password is …". */
function joined(steps: readonly StepIntent[], text: string): StepIntent[] {
  const all: StepIntent[] = [];
  for (const step of steps) {
    const last = all.at(-1);
    const isSame = last?.row === step.row && last.denied === step.denied && !areApart(last, step);
    if (last && isSame) all.splice(-1, 1, { ...last, end: step.end, text: text.slice(last.start, step.end) });
    else all.push(step);
  }
  return all;
}

/** "Page 1 to the left and page 2 to the right" takes two steps. */
function areApart({ row, text }: StepIntent, other: StepIntent): boolean {
  const [one, two] = [text, other.text].map((each) => (row.key ? row.read?.(each)[row.key] : undefined));
  return one !== undefined && two !== undefined && one !== two;
}
