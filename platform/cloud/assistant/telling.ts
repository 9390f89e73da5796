import type { AssistantRequest } from './assistant-request';
import { SURE as CERTAIN, isHeard } from './certainty';
import { Draft } from './draft';
import type { Call } from './draft';
import type { Message } from './message';
import { topicsOf } from './meaning/reader';
import type { Reading } from './meaning/reader';
import { chooseAmong, removalOf } from './questions';
import type { QuestionRow } from './questions';
import type { Clause } from './reading/clauses';
import { isGuarded } from './safeguards';
import { rowOf } from './steps';
import { leftToDo } from './summary';
import { ABOUT, groupOf, isImpossible, textOn } from './topics';
import { lastChange, withMemory } from './undo';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  readonly question?: QuestionRow | undefined;
}

/** Steps whose results displease people who don’t know them. */
const SPOILING = ['optimize-pdf', 'flatten-pdf', 'watermark-pdf', 'redact-pdf', 'protect-pdf', 'rotate-pdf'];
const RUN = 'How did the run go?';
/** What somebody may want to know who is angry. */
const AT_A_LOSS = [RUN, 'What do the steps do?', 'Can I undo a change?', 'Who else can help me?'];

const look = (name: string, ...notes: readonly string[]): Plan => ({ calls: [{ name, input: {} }], notes });
const say = (...notes: readonly string[]): Plan => ({ calls: [], notes });

/** What is true of this workflow, where that says more than the topic's text. */
const FACTS: Readonly<Record<string, (draft: Draft, request: AssistantRequest) => Plan>> = {
  // "That’s wrong"
  answer: (draft) => ({ ...say('I’m sorry.'), question: chooseAmong(AT_A_LOSS, draft) }),
  [RUN]: () => look('get_run_log'),
  'Which files does it take?': () => look('list_source_files', textOn('Which files does it take?')),
  'What do the steps do?': ({ length }) => (length > 0 ? look('explain_workflow') : say(textOn('How does this work?'))),
  'Is anything missing?': ({ length }, { currentWorkflow }) => {
    if (length === 0) return say(textOn('How does this work?'));
    const left = leftToDo(currentWorkflow);
    return say(
      ...(left.length > 0 ? left : ['The steps are complete.']),
      'Choose the folder with your files above the steps, and one for the results below. Then press “Run workflow”, or say “run it”.',
    );
  },
  'Does the order of the steps matter?': (draft) =>
    say(
      ...(draft.length > 1
        ? [draft.isInOrder ? 'The steps stand in the right order.' : 'The order isn’t right yet.']
        : []),
      textOn('Does the order of the steps matter?'),
    ),
  'Can I undo a change?': (_, request) => say(...lastChange(request), textOn('Can I undo a change?')),
  'Do my files leave this computer?': (draft) => {
    const [here, there] = [true, false].map((isLocal) =>
      [...new Set(draft.ids)]
        .filter((id) => Boolean(rowOf(id)?.isLocal) === isLocal)
        .map((id) => `“${draft.nameOf(id)}”`)
        .join(', '),
    );
    return say(
      ...(there ? [`The Ostrel cloud gets your files for ${there}, which takes the internet.`] : []),
      ...(here ? [`This computer can do ${here} by itself.`] : []),
      ...(draft.length === 0 ? [textOn('Do my files leave this computer?')] : []),
    );
  },
};

/** From here on, what somebody wants to know is told, and else it is asked. */
const LIKELY = 0.4;
/** Beside a wish, much of what sounds like a question is background. */
const SURE = 0.65;
const BACKGROUND = ['other-work', 'How does this work?'];
/** Less likely readings aren't worth a choice. */
const POSSIBLE = 0.08;

const likeliest = (readings: readonly Reading[]): Reading[] =>
  readings.filter(({ label, chance }) => chance > POSSIBLE && label !== 'none').sort((a, b) => b.chance - a.chance);

const chanceOf = (label: string, readings: readonly Reading[]): number =>
  readings.find((each) => each.label === label)?.chance ?? 0;

const answerOn = (topic: string, draft: Draft, request: AssistantRequest): Plan =>
  FACTS[topic]?.(draft, request) ?? say(rowOf(topic) ? draft.explain(topic) : textOn(topic));

/** Takes out the step that somebody has picked for that. */
export function removePicked(text: string, request: AssistantRequest): Plan | undefined {
  const draft = new Draft(request);
  const picked = draft.ids.findLastIndex((id) => text === removalOf(id, draft));
  if (picked === -1) return undefined;
  draft.remove(picked);
  return { calls: withMemory(draft.calls, true), notes: [] };
}

/** Answers what asks for no change, or offers what it may mean. */
export function tell({ text, clauses, terms, settled }: Message, draft: Draft, request: AssistantRequest): Plan {
  // "What does the second step do with page 1?"
  const place = Number(terms.find(({ kind }) => kind === 'step')?.value.split(',')[0] ?? Number.NaN);
  const named = draft.ids.at(place);
  if (named !== undefined && !Number.isNaN(place)) return say(draft.explain(named));
  // "Put it back", where I have changed nothing
  const isUndo = clauses.some(
    (clause) => clause.what.label === 'undo' && clause.stance.label === 'do' && isHeard(clause),
  );
  if (isUndo && settled.length === 0)
    return { ...say('I find no change of mine to take back.'), question: chooseAmong(draft.ids.toReversed(), draft) };
  // Topics are told apart as if something were asked, which background isn't.
  const isAsked = 1 - Math.min(...clauses.map(({ readings }) => chanceOf('none', readings)));
  const topicsIn = (said: string): Reading[] =>
    topicsOf(said, draft.ids).map(({ label, chance }) => ({
      label,
      chance: groupOf(label) === 'none' ? chance : chance * isAsked,
    }));
  const whole = textOn(text) ? [{ label: text, chance: 1 }] : topicsIn(text);
  // "My wife calls for dinner. Will it still be here tomorrow?"
  const isClear = whole[0] && whole[0].chance > SURE;
  const topics = likeliest(
    isClear ? whole : [...whole, ...clauses.flatMap(({ text: said }) => (/\s.*\s/.test(said) ? topicsIn(said) : []))],
  ).filter(({ label }) => label !== RUN || draft.length > 0);
  const [best] = topics;
  const isComplaint = !/\?/.test(text) && clauses.every(({ stance }) => stance.label !== 'ask');
  const spoiling = SPOILING.filter((id) => draft.ids.includes(id));
  const isWish = clauses.some(
    (clause) => rowOf(clause.what.label) && ['do', 'dont'].includes(clause.stance.label) && isHeard(clause),
  );
  // Much that goes wrong sounds like a question about the run, whose log tells nothing else.
  const isTold = best?.label === RUN ? chanceOf(RUN, whole) > CERTAIN : best && best.chance > LIKELY;
  if (best && isTold && !isWish) {
    // "All mush. Kill whatever does that": a complaint may want its cause gone.
    const causes = spoiling.filter((id) => isComplaint && settled.length === 0 && ABOUT[id]?.includes(best.label));
    return {
      question: causes.length > 0 ? chooseAmong([RUN, ...causes], draft) : undefined,
      ...answerOn(best.label, draft, request),
    };
  }
  const wishes = clauses.flatMap(({ stance, readings }) => (stance.label === 'ask' ? [] : readings));
  const readings = likeliest([
    // Whoever asks about a step that stands doesn't want it gone.
    ...topics.map((each) => (draft.ids.includes(each.label) ? { ...each, label: 'What do the steps do?' } : each)),
    ...wishes,
  ])
    .map(({ label }) => label)
    .concat(
      isComplaint && draft.length > 0 && isAsked > 1 - CERTAIN ? [RUN, ...spoiling.filter((id) => !isGuarded(id))] : [],
    )
    // What stands can only go, which is the last thing to offer.
    .sort((a, b) => Number(draft.ids.includes(a)) - Number(draft.ids.includes(b)));
  const limit = readings.find((label) => isImpossible(label) && textOn(label));
  const meant = clauses.filter(({ what }) => what.label !== 'none');
  if (meant.length > 0 && meant.every((clause) => isImpossible(clause.what.label) && isHeard(clause)))
    return say(textOn(limit ?? 'other-work'));
  const question = settled.length === 0 ? chooseAmong(readings, draft) : undefined;
  const [{ label: talk } = { label: '' }] = whole;
  if (!question && groupOf(talk) === 'none') return say(textOn(talk) || textOn('greeting'));
  return question
    ? { ...say('I’m not sure what you mean.'), question }
    : limit
      ? say(textOn(limit))
      : say(
          'I didn’t understand that.',
          textOn('Something else'),
          ...(draft.length > 0 ? ['To start the steps that are there, press “Run workflow”, or say “run it”.'] : []),
        );
}

/** What can be told beside a wish: the answer to a question, or that no step does something. */
export function answersTo(clause: Clause, draft: Draft, request: AssistantRequest): readonly string[] {
  const { label } = clause.what;
  const isTold = (label === 'explain' || isImpossible(label)) && clause.stance.label !== 'dont';
  const [topic] = topicsOf(clause.text, draft.ids);
  const isSure = isHeard(clause) && topic && topic.chance > SURE && !BACKGROUND.includes(topic.label);
  return isSure && (isTold || clause.stance.label === 'ask') ? answerOn(topic.label, draft, request).notes : [];
}
