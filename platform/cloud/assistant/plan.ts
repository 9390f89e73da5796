import { isDeepStrictEqual } from 'node:util';
import type { AssistantRequest } from './assistant-request';
import { alikeIn } from './called-steps';
import { callFor, isCourtesy, replyTo } from './commands';
import type { Command } from './commands';
import { wishBefore } from './conversation';
import { Draft } from './draft';
import type { Call } from './draft';
import { ONE_BY_NAME } from './impossible';
import { ABOUT_LOCKS, planSettings, planStep, takeLess } from './plan-steps';
import { EMPTY_IT, PASSWORD_FOR_WHAT, PASSWORD_OF_WHICH, REDACT_WHAT } from './questions';
import type { Open, QuestionRow } from './questions';
import { termsIn } from './reading/terms';
import { repaired } from './reading/repairs';
import { personalDataIn } from './reading/personal-data';
import { nameAfter } from './reading/names';
import { isNoAlone, unwantedChange } from './second-thoughts';
import { ALL, editSteps } from './step-edits';
import { arrange } from './step-order';
import { rowOf } from './steps';
import { takeBack, withMemory } from './undo';
import { ONLY_ASKS, SPARING, commandIn, lastWishIn, readWish, unreadIn } from './wish';
import type { Intent, StepIntent, Wish } from './wish';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  /** Two readings are possible; the answer takes the place of this part of the request. */
  readonly open?: { readonly question: QuestionRow; readonly before: string; readonly after: string };
}

/** Turns what a person wrote into tool calls, and names what it could make nothing of. */
export function planFor(written: string, request: AssistantRequest, mayAsk = true): Plan {
  const text = repaired(written, lastWishIn);
  const plan = planMeant(text, request, mayAsk);
  if (plan.open || plan.calls.length + plan.notes.length === 0) return plan;
  // A part that could be left out without changing the plan wasn't understood.
  const unread = unreadIn(text).filter(({ start, end }) =>
    isDeepStrictEqual(planMeant(`${text.slice(0, start)} ${text.slice(end)}`, request, mayAsk), plan),
  );
  if (unread.length === 0) return plan;
  // Such a part may be a password, which an answer must not repeat.
  const mayBeSecret = unread.some(
    ({ start, end }) =>
      ABOUT_LOCKS.test(text.slice(0, end)) || (/[^a-z\s'’]/.test(text.slice(start, end)) && ABOUT_LOCKS.test(text)),
  );
  const parts = mayBeSecret
    ? 'all of that'
    : unread.map(({ start, end }) => `“${text.slice(start, end)}”`).join(' and ');
  // Nothing runs, since the part may have said when to run, or on which files.
  const calls = plan.calls.filter(({ name }) => name !== 'run_workflow');
  const outcome = calls.length < plan.calls.length ? 'nothing runs yet' : 'that part is left out';
  return { calls, notes: [...plan.notes, `I didn’t understand ${parts}, so ${outcome}.`] };
}

function planMeant(text: string, request: AssistantRequest, mayAsk: boolean): Plan {
  const wish = readWish(text);
  const draft = new Draft(request);
  // "PNG would be better" is clear where a step makes images.
  const isSetting =
    (wish.intents.every(({ kind }) => kind === 'question') && planSettings(text, new Draft(request))) ||
    wish.spared.some((clause) => takeLess(clause.text.replace(SPARING, ''), new Draft(request)));
  const fresh = commandIn(wish.intents, 'start-new');
  const empties = draft.length > 0 && (fresh ?? commandIn(wish.intents, 'clear')) !== undefined;
  const open = empties
    ? { question: EMPTY_IT, start: 0, end: 0 }
    : isSetting
      ? undefined
      : (questionOnSteps(wish, draft, request) ?? questionAmong(unsettled(wish, request)));
  if (open && mayAsk) {
    const { question, start, end } = open;
    return { calls: [], notes: [], open: { question, before: text.slice(0, start), after: text.slice(end) } };
  }

  const wishes = wish.intents.filter(({ kind, denied }) => kind === 'step' && !denied);
  if (fresh && wishes.length === 0 && draft.length === 0) return { calls: [], notes: ['What should it do?'] };
  const needsStart = fresh !== undefined || (wishes.length > 0 && draft.isBlank);
  if (needsStart) draft.clear();

  const left = unsettled(wish, request);
  // "Wait, no, French."
  if (isNoAlone(left) && planCorrection(text, draft)) return { calls: withMemory(draft.calls, true), notes: [] };
  const back = needsStart ? [] : makeRoom(text, left, request, draft);
  const notes = [...back, ...planSteps(text, wish, draft), ...planCommands(left, draft)];
  if (draft.calls.length === 0 && notes.length === 0 && !planCorrection(text, draft)) {
    if (wish.intents.some(({ denied }) => denied)) notes.push('All right, I leave that out.');
  }
  // Nothing is left of a wish that was taken back in the same breath.
  if (needsStart && !fresh && draft.length === 0) return { calls: [], notes };
  const name = nameAfter(fresh?.text ?? '', /\b(?:called|named)\b/i) ?? draft.title;
  const start = needsStart ? [{ name: 'start_new_workflow', input: { name } }] : [];
  return { calls: withMemory([...start, ...draft.calls], draft.lengthBefore > 0), notes: [...new Set(notes)] };
}

/** Removes and changes steps before new ones are added. */
function makeRoom(text: string, intents: readonly Intent[], request: AssistantRequest, draft: Draft): string[] {
  if (commandIn(intents, 'clear')) draft.removeWithHelpers([...Array(draft.length).keys()]);
  // "Run it again, but in French."
  if (intents.length > 0 && intents.every((intent) => commandIn([intent], 'run'))) planSettings(text, draft);
  const unwanted = unwantedChange(text, intents, request);
  return unwanted ? takeBack(unwanted, draft) : [];
}

/** "Make it French", and "no, make that Pear-2", which names a password without calling it one. */
const planCorrection = (text: string, draft: Draft): boolean =>
  !ONLY_ASKS.test(text.toLowerCase()) &&
  (planSettings(text, draft) ||
    (/^\W*(?:no|sorry|oops|actually|i mean)\b|\bmake (?:it|that)\b/i.test(text) &&
      planSettings(`password, ${text}`, draft, 'password')));

/** What should happen to the documents, and to the steps that stand. */
function planSteps(text: string, { clauses, spared, intents }: Wish, draft: Draft): string[] {
  const lessened = spared.filter((clause) => takeLess(clause.text.replace(SPARING, ''), draft));
  // "Don't hide the dates" leaves the blacking out as it is.
  const others = clauses.filter((clause) => !lessened.includes(clause));
  const settled = editSteps(others, draft);
  const left = intents.filter(({ clause }) => settled.get(clause) !== ALL && !lessened.includes(clause));
  const notes = left.flatMap((intent) => {
    if (intent.kind === 'definition') return [`“${draft.nameOf(intent.row.id)}” ${intent.row.does}.`];
    return intent.kind === 'impossible' ? [`There is no step that ${intent.deed}.`] : [];
  });
  const steps = left
    .filter((intent) => intent.kind === 'step')
    .filter(({ clause, row }) => settled.get(clause) !== row.id)
    // "Only on page 3" belongs to the step that stands.
    .filter(({ row, isName }) => !isName || !row.topic || !planSettings(text, draft, row.topic));
  const formats = new Set(steps.flatMap(({ values }) => values?.['to'] ?? []));
  if (formats.size > 1)
    notes.push('A workflow makes files of one format, so I took the last one: the other takes a workflow of its own.');
  const placed = arrange(joined(steps), (id) => draft.indexOf(id) !== -1);
  return [...notes, ...placed.flatMap((step) => planStep(step, draft))];
}

/** What should happen to the workflow. Nothing runs because somebody asks what happens "when I run it". */
function planCommands(intents: readonly Intent[], draft: Draft): string[] {
  const commands = new Map<Command, string>();
  for (const intent of intents) {
    const isAlways = intent.kind === 'command' && intent.command === 'automatic';
    const isMeant = !intent.denied && (isAlways || ['next', 'and'].includes(intent.clause.joint));
    if (intent.kind === 'command' && isMeant) commands.set(intent.command, intent.text);
  }
  // "Forget all that" leaves the old workflow as it is.
  if (commands.has('start-new')) commands.delete('never-mind');
  // A run tells by itself what became of it, and "the upload fails because of the size" asks for something else.
  const hasWish = intents.some(({ kind, denied }) => kind === 'step' && !denied);
  if (commands.has('run') || hasWish) commands.delete('explain-failure');
  const isOnSome = intents.some((intent) => intent.kind === 'impossible' && intent.deed === ONE_BY_NAME);
  if (commands.has('automatic') || isOnSome) commands.delete('run');
  return [...commands].flatMap(([command, text]) => {
    // These were carried out before the steps.
    const before = ['undo', 'put-back', 'never-mind'].includes(command) ? 0 : draft.calls.length;
    const name = command === 'save' ? nameAfter(text, /\bsave\b[^.]*?\bas\b/i) : undefined;
    if (name !== undefined) draft.call('set_workflow_meta', { name });
    const call = callFor(command, text);
    if (call) draft.call(call.name, call.input);
    const needsReply =
      command !== 'clear' && draft.calls.length === before && (!isCourtesy(command) || intents.length === 1);
    return needsReply ? replyTo(command) : [];
  });
}

/** The wishes that aren't settled yet by changes to existing steps. */
function unsettled({ clauses, intents }: Wish, request: AssistantRequest): Intent[] {
  const settled = editSteps(clauses, new Draft(request));
  return intents.filter(({ clause }) => settled.get(clause) !== ALL);
}

/** The question that a request leaves open about the steps that the workflow has. */
function questionOnSteps({ clauses, intents }: Wish, draft: Draft, request: AssistantRequest): Open {
  const alike = alikeIn(clauses, draft);
  if (alike) return alike;
  const password = intents.find((intent) => intent.kind === 'step' && intent.row.topic === 'password');
  if (!password || password.denied) return undefined;
  const place = { start: password.start, end: password.start };
  const isOpen =
    [...draft.placesOf('unprotect-pdf'), ...draft.placesOf('protect-pdf')].length > 1 &&
    !/\b(?:un)?lock|protect|encrypt|\bnew\b|\bopen/i.test(password.text);
  if (isOpen) return { question: PASSWORD_OF_WHICH, ...place };
  const isLock = password.isName === true || (password.kind === 'step' && password.row.id === 'protect-pdf');
  const isNew = isLock && rowOf('protect-pdf')?.read?.(password.text)['userPassword'] !== undefined;
  const isUnclear = isNew && !/\bopen/i.test(password.text) && hasRights(request);
  return isUnclear ? { question: PASSWORD_FOR_WHAT, ...place } : undefined;
}

/** Whether a step forbids something, which takes a password of its own. */
function hasRights(request: AssistantRequest): boolean {
  const { steps, validationIssues } = request.currentWorkflow;
  const step = steps.findIndex(({ blockId }) => blockId === 'protect-pdf');
  // Rights without the password that they need are an incomplete setting, and count as not set.
  const areSet =
    Boolean(steps[step]?.parameters['permissions']) && !validationIssues.some((issue) => issue.stepIndex === step);
  // With everything forbidden, the setting is as empty as without any rights: only the last wish tells them apart.
  return areSet || (step !== -1 && rowOf('protect-pdf')?.read?.(wishBefore(request) ?? '')['permissions'] === '');
}

const namesAny = (text: string): boolean => (personalDataIn(text) ?? termsIn(text)) !== undefined;

function questionAmong(intents: readonly Intent[]): Open {
  const isCertain = intents.some(({ kind, denied }) => kind !== 'question' && !denied);
  const pressing = intents.find((intent) => intent.kind === 'question' && intent.question.isPressing);
  if (pressing?.kind === 'question') {
    const { question, start, end } = pressing;
    return { question, start, end: question.goesBefore ? start : end };
  }
  const redacted = intents.flatMap((intent) =>
    intent.kind === 'step' && intent.row.id === 'redact-pdf' ? intent.text : [],
  );
  for (const intent of intents) {
    const { start, end, denied } = intent;
    if (denied) continue;
    if (intent.kind === 'question' && !isCertain) return { question: intent.question, start, end };
    const isVague = intent.kind === 'step' && intent.row.id === 'redact-pdf' && !namesAny(redacted.join(' '));
    if (isVague) return { question: REDACT_WHAT, start, end };
  }
  return undefined;
}

/** One wish may be said twice: "put a password on them, the password is …". */
function joined(steps: readonly StepIntent[]): StepIntent[] {
  const all: StepIntent[] = [];
  for (const step of steps) {
    const last = all.at(-1);
    const isSame = last?.row === step.row && last.denied === step.denied && !areApart(last, step);
    if (last && isSame) all.splice(-1, 1, { ...last, end: step.end, text: `${last.text.trimEnd()} ${step.text}` });
    else all.push(step);
  }
  return all;
}

/** "Page 1 to the left and page 2 to the right" takes two steps. */
function areApart({ row, text }: StepIntent, other: StepIntent): boolean {
  const [one, two] = [text, other.text].map((each) => (row.key ? row.read?.(each)[row.key] : undefined));
  return one !== undefined && two !== undefined && one !== two;
}
