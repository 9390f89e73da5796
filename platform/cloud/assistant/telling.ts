import type { AssistantRequest } from './assistant-request';
import { isHeard } from './certainty';
import type { Call, Draft } from './draft';
import type { Message } from './message';
import { topicsOf } from './meaning/reader';
import type { Reading } from './meaning/reader';
import { chooseAmong } from './questions';
import type { QuestionRow } from './questions';
import type { Clause } from './reading/clauses';
import { rowOf } from './steps';
import { leftToDo } from './summary';
import { isImpossible, textOn } from './topics';
import { lastChange } from './undo';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  readonly question?: QuestionRow | undefined;
}

const look = (name: string, ...notes: readonly string[]): Plan => ({ calls: [{ name, input: {} }], notes });
const say = (...notes: readonly string[]): Plan => ({ calls: [], notes });

/** What is true of this workflow, where that says more than the topic's text. */
const FACTS: Readonly<Record<string, (draft: Draft, request: AssistantRequest) => Plan>> = {
  // "That’s wrong"
  answer: (draft) => ({ ...say('I’m sorry.'), question: chooseAmong([], draft) }),
  'How did the run go?': () => look('get_run_log'),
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

const answerOn = (topic: string, draft: Draft, request: AssistantRequest): Plan =>
  FACTS[topic]?.(draft, request) ?? say(rowOf(topic) ? draft.explain(topic) : textOn(topic));

/** Answers what asks for no change, or offers what it may mean. */
export function tell({ text, clauses, terms, settled }: Message, draft: Draft, request: AssistantRequest): Plan {
  // "What does the second step do with page 1?"
  const place = Number(terms.find(({ kind }) => kind === 'step')?.value.split(',')[0] ?? Number.NaN);
  const named = draft.ids.at(place);
  if (named !== undefined && !Number.isNaN(place)) return say(draft.explain(named));
  const whole = topicsOf(text);
  // "My wife calls for dinner. Will it still be here tomorrow?"
  const isClear = whole[0] && whole[0].chance > LIKELY;
  const topics = likeliest(isClear ? whole : [...whole, ...clauses.flatMap((clause) => topicsOf(clause.text))]);
  const [best] = topics;
  const isWish = clauses.some(
    (clause) => rowOf(clause.what.label) && ['do', 'dont'].includes(clause.stance.label) && isHeard(clause),
  );
  if (best && best.chance > LIKELY && !isWish) return answerOn(best.label, draft, request);
  const meant = clauses.filter(({ what }) => what.label !== 'none');
  if (meant.length > 0 && meant.every((clause) => isImpossible(clause.what.label) && isHeard(clause)))
    return say(textOn(topics.find(({ label }) => isImpossible(label))?.label ?? 'other-work'));
  const isTalk = clauses.every((clause) => clause.what.label === 'none' && clause.stance.label !== 'ask');
  if (isTalk && clauses.every(isHeard)) return say(textOn('greeting'));
  const wishes = clauses.flatMap(({ stance, readings }) => (stance.label === 'ask' ? [] : readings));
  const readings = likeliest([...topics, ...wishes]).map(({ label }) => label);
  return {
    calls: [],
    notes: ['I’m not sure what you mean.'],
    question: chooseAmong(settled.length === 0 ? readings : [], draft),
  };
}

/** What can be told beside a wish: the answer to a question, or that no step does something. */
export function answersTo(clause: Clause, draft: Draft, request: AssistantRequest): readonly string[] {
  const { label } = clause.what;
  const isTold = (label === 'explain' || isImpossible(label)) && clause.stance.label !== 'dont';
  const [topic] = topicsOf(clause.text);
  const isSure = isHeard(clause) && topic && topic.chance > SURE && !BACKGROUND.includes(topic.label);
  return isSure && (isTold || clause.stance.label === 'ask') ? answerOn(topic.label, draft, request).notes : [];
}
