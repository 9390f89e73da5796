import type { AssistantRequest } from './assistant-request';
import { HEARD, SURE, isClear, isFaint, isHeard, isQuestion } from './certainty';
import { isCommand } from './commands';
import { besideSteps } from './context';
import { Draft } from './draft';
import { CONVERTING } from './editing/conversions';
import { Editor, isStep } from './editor';
import type { Message } from './message';
import { HOW_KEPT, INTO_WHAT, WHAT } from './questions';
import type { Asked, QuestionRow } from './questions';
import { clausesOf } from './reading/clauses';
import type { Clause } from './reading/clauses';
import { hasUnreadable } from './reading/formats';
import { withoutSecrets } from './reading/secrets';
import { EXCEPTS } from './reading/spared';
import { REGRET, isSecret, termsIn } from './reading/terms';
import { POLITE, isGuarded } from './safeguards';
import { answersTo } from './telling';
import { EVERY_FILE, NEVER, textOn } from './topics';

interface Understanding {
  readonly draft: Draft;
  readonly commands: readonly Clause[];
  /** Answers to what was asked, and what can't be done. */
  readonly told: readonly string[];
  /** What nothing was made of, as it was typed but for passwords. */
  readonly doubts: readonly string[];
  /** Two readings are possible. */
  readonly question: QuestionRow | undefined;
  /** Every part of it was understood, and nothing rests on a guess. */
  readonly isSure: boolean;
  readonly message: Message;
}

const VAGUE: Readonly<Record<string, QuestionRow>> = {
  vague: WHAT,
  'vague-secret': HOW_KEPT,
  'vague-convert': INTO_WHAT,
};

const AFRESH = /\b(?:start (?:all )?(?:over|again|new|fresh)|throw (?:it |them )?all out|from scratch)\b/i;

/** Corrects what the learned sentences can't know: the steps that stand, and what is mere courtesy. */
function meantBy(clause: Clause, standing: readonly string[]): Clause {
  const { stance, text, terms } = clause;
  // "Take the last thing away"
  const place = Number(terms.find(({ kind }) => kind === 'step')?.value.split(',')[0] ?? Number.NaN);
  const named = Number.isNaN(place) || stance.label === 'ask' ? undefined : standing.at(place);
  const what = named === undefined ? clause.what : { label: named, next: clause.what.label, chance: SURE };
  // "Can it also be smaller?" is a wish, and nobody refuses what isn't there.
  const isPolite = stance.label === 'ask' && POLITE.test(text);
  const isWish = stance.label === 'dont' && standing.length === 0 && stance.chance < HEARD;
  const isDo = stance.next === 'do' && (isPolite || isWish);
  return { ...clause, what, stance: isDo ? { ...stance, label: 'do', next: stance.label } : stance };
}

/** What a text asks for, and what of it stays in doubt. */
export function understand({ text, settled }: Asked, request: AssistantRequest): Understanding {
  const draft = new Draft(request, text);
  const standing = draft.ids;
  const terms = termsIn(text, draft.known);
  const clauses = clausesOf(text, terms).map((clause) => besideSteps(meantBy(clause, standing), standing));
  const commands = clauses.filter((clause) => isCommand(clause) && isHeard(clause));
  if (commands.some(({ what }) => what.label === 'start-new')) draft.startNew();

  const asks =
    clauses.some((clause) => isQuestion(clause) || (clause.stance.label === 'ask' && /\?/.test(clause.text))) ||
    (standing.length > 0 && /\?(?:\s|$)/.test(text));
  const wishes = clauses.filter(({ what, stance }) => isStep(what.label) && stance.label !== 'ask');
  const clear = wishes.filter((clause) => clause.stance.label !== 'state' && isHeard(clause));
  // "They come locked" may want them open, but only where nothing else is said.
  const isHint = clear.length + commands.length === 0;
  const deeds = isHint ? wishes.filter((clause) => !asks && !isFaint(clause)) : clear;
  // The steps that stand stay in their own workflow.
  if (deeds.length > 0 && AFRESH.test(text)) draft.startNew();
  const message = { text, settled, clauses, terms };
  const editor = new Editor(draft, message);
  const { changes } = editor;
  if (!asks || deeds.length > 0) editor.carryOut(deeds);
  const left = editor.settle().map((term) => (isSecret(term) ? 'the password' : text.slice(term.start, term.end)));
  const unclear = clauses.filter(
    (clause) =>
      !deeds.includes(clause) &&
      wishes.includes(clause) &&
      !deeds.some(({ what }) => what.label === clause.what.label) &&
      !(CONVERTING.includes(clause.what.label) && changes.touched.some((id) => CONVERTING.includes(id))) &&
      clause.stance.label === 'do' &&
      !isFaint(clause),
  );

  const told = [
    ...(deeds.length + commands.length > 0 ? clauses.flatMap((clause) => answersTo(clause, draft, request)) : []),
    ...changes.told,
  ];
  const isSome = terms.some(({ kind }) => kind === 'some');
  // "Merge them, but not the invoices"
  const isPartly = EXCEPTS.test(text) && terms.length === 0;
  if ((isSome || isPartly) && deeds.length > 0) told.push(EVERY_FILE);
  const isUnreadable = hasUnreadable(text);
  if (isUnreadable) told.push(textOn('file-kind'));
  const isTooMuch = Object.values(NEVER).some((text) => told.includes(text));
  const doubts = [...new Set([...unclear.map((clause) => clause.text), ...left])].map(withoutSecrets);
  const vague = clauses.flatMap(({ what }) => VAGUE[what.label] ?? []).filter(() => draft.calls.length === 0);
  return {
    draft,
    commands,
    told: [...new Set(told)],
    doubts,
    question: [isTooMuch ? [] : (changes.question ?? []), vague]
      .flat()
      .find(({ question }) => !settled.includes(question)),
    isSure:
      !isSome &&
      !EXCEPTS.test(text) &&
      !isTooMuch &&
      !isUnreadable &&
      !changes.isUnsure &&
      !REGRET.test(text) &&
      doubts.length === 0 &&
      !(asks && !POLITE.test(text)) &&
      // A first workflow that takes nothing away is soon changed.
      (deeds.every((clause) => isClear(clause) || CONVERTING.includes(clause.what.label)) ||
        (draft.lengthBefore === 0 && !draft.ids.some(isGuarded))),
    message,
  };
}
