import type { AssistantRequest } from './assistant-request';
import { DOUBTFUL, LIKELY, POSSIBLE, SURE } from './certainty';
import type { Call, Draft } from './draft';
import { chanceOf } from './message';
import type { Message } from './message';
import { isCommand } from './commands';
import { isDeed } from './meaning/sides';
import { LOCKED_EARLY } from './notes';
import { isQuestion } from './reading/manner';
import { FROM_WHAT, INTO_WHAT, WHAT, chooseAmong } from './questions';
import type { QuestionRow } from './questions';
import type { Asked } from './replies';
import { STEP_ROWS, rowOf } from './steps';
import { leftToDo } from './summary';
import { ANSWERS, textOn } from './topics';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  /** What would be done. */
  readonly offer?: string;
  readonly question?: QuestionRow | undefined;
  /** What it was made for. */
  readonly asked?: Asked;
}

const RUN = 'How did the run go?';
/** "Where is the cover?": the last run tells best, if anything went wrong there. */
const AFTER_A_RUN = ['What if a file fails?', 'Where are the results?', 'Which files does it take?'];
/** What somebody may want to know who is angry. */
const AT_A_LOSS = [RUN, 'What do the steps do?', 'Can I undo a change?', 'Who else can help me?'];

/** Whoever wants to know more asks again. */
const MOST = 2;

const look = (name: string, ...notes: readonly string[]): Plan => ({ calls: [{ name, input: {} }], notes });
const say = (...notes: readonly string[]): Plan => ({ calls: [], notes });

/** What everybody has to know who wants to hand on what was blacked out. */
const checkFirst = (draft: Draft): string[] =>
  draft.indexOf('redact-pdf') === -1 ? [] : [rowOf('extract-pii')?.mind ?? ''];

/** What is true of this workflow, where that says more than the topic's text. */
const FACTS: Readonly<Record<string, (draft: Draft, request: AssistantRequest) => Plan>> = {
  // "That’s wrong"
  answer: (draft) => ({ ...say('I’m sorry.'), question: chooseAmong(AT_A_LOSS, draft) }),
  [RUN]: ({ length }) => (length > 0 ? look('get_run_log') : say('There are no steps yet.', textOn('Something else'))),
  'Can it send files?': (draft) => say(...checkFirst(draft), textOn('Can it send files?')),
  'Which files does it take?': () => look('list_source_files', textOn('Which files does it take?')),
  'What do the steps do?': ({ length }) => (length > 0 ? look('explain_workflow') : say(textOn('How does this work?'))),
  'Is anything missing?': (draft, { currentWorkflow }) => {
    if (draft.length === 0) return say(textOn('How does this work?'));
    const left = leftToDo(currentWorkflow);
    return say(
      ...(left.length > 0 ? left : ['The steps are complete.']),
      ...checkFirst(draft),
      'Choose the folder with your files above the steps, and one for the results below. Then press “Run workflow”, or say “run it”.',
    );
  },
  'Does the order of the steps matter?': ({ ids }) =>
    say(ids.slice(0, -1).includes('protect-pdf') ? LOCKED_EARLY : '', textOn('Does the order of the steps matter?')),
  'Do my files leave this computer?': (draft) => {
    const [here, there] = [true, false].map((isLocal) =>
      [...new Set(draft.ids)]
        .filter((id) => Boolean(rowOf(id)?.isLocal) === isLocal)
        .map((id) => `“${draft.nameOf(id)}”`)
        .join(', '),
    );
    return say(
      ...(there ? [`The Ostrel cloud gets your files for ${there}, which takes the internet.`] : []),
      ...(here
        ? [
            `This computer can do ${here} by itself. Choose “Local only” under Settings to be sure that no file leaves it.`,
          ]
        : []),
      ...(draft.length === 0 ? [textOn('Do my files leave this computer?')] : []),
    );
  },
};

/** What was said too vaguely to know. */
const VAGUE: Readonly<Record<string, QuestionRow>> = {
  vague: WHAT,
  'vague-pdf': FROM_WHAT,
  'vague-secret': WHAT,
  'vague-convert': INTO_WHAT,
};

/** What the steps that a topic is about do in this workflow, or would do. */
function aboutSteps(topic: string | undefined, draft: Draft): string[] {
  const ids = STEP_ROWS.flatMap((row) => (topic && topic === row.topic ? row.id : []));
  const standing = ids.filter((id) => draft.indexOf(id) !== -1);
  return (standing.length > 0 ? standing : ids.slice(0, 1)).map((id) => draft.explain(id));
}

const answerOn = (topic: string, draft: Draft, request: AssistantRequest): Plan =>
  FACTS[topic]?.(draft, request) ?? {
    ...say(...aboutSteps(topic, draft), textOn(topic)),
    question: VAGUE[topic],
  };

type Reading = readonly [label: string, chance: number];
const byChance = (one: Reading, other: Reading): number => other[1] - one[1];

/** What somebody may want to know, the likeliest first. */
const topicsIn = ({ readings }: Message): Reading[] =>
  [...readings].filter(([label]) => textOn(label) || FACTS[label] || VAGUE[label]).sort(byChance);

/** Of 120 answers on questions that were less surely read, a third was beside the point. */
const ASKED = 0.9;

/** Nobody shall take for an answer what may be beside the point. */
const doubtIn = (topic: string, chance: number): string =>
  chance < ASKED && topic in ANSWERS ? `If you’re asking “${topic}”:` : '';

/** What has to be said beside what is done, and is not yet. */
export const answersBeside = (message: Message, told: readonly string[]): readonly string[] =>
  topicsIn(message).flatMap(([topic, chance]) => {
    const text = textOn(topic);
    return chance > LIKELY && text && !told.includes(text) ? `${doubtIn(topic, chance)} ${text}`.trim() : [];
  });

/** Several answers say which question each belongs to. */
function answersOn(topics: readonly string[], draft: Draft, request: AssistantRequest): Plan {
  const all = topics.map((topic) => ({ topic, ...answerOn(topic, draft, request) }));
  return {
    calls: all.flatMap(({ calls }) => calls),
    notes: all.flatMap(({ topic, notes }) => (all.length > 1 && notes.length > 0 ? [`**${topic}**`, ...notes] : notes)),
    question: all.find(({ question }) => question)?.question,
  };
}

/** Tells what may be meant, and offers what else it may be. */
function guess(likeliest: readonly Reading[], draft: Draft, request: AssistantRequest): Plan {
  const [[best, chance] = ['', 0]] = likeliest;
  // What is ten times less likely is no choice.
  const labels = likeliest.flatMap(([label, each]) => (each > chance / 10 ? label : []));
  const { notes, question } = answerOn(best, draft, request);
  if (chance > DOUBTFUL && question) return { calls: [], notes, question };
  if (chance > DOUBTFUL && best in ANSWERS && notes.length > 0)
    return {
      ...say(`I’m not sure what you want to know. ${doubtIn(best, chance)}`, ...notes),
      question: chooseAmong(labels.slice(1), draft),
    };
  const choice = chooseAmong(labels, draft);
  // "Fewer of them": the step is clear, but not what shall become of it.
  const changed = chance > LIKELY && rowOf(/^change (.*)/.exec(best)?.[1] ?? '');
  const known = changed
    ? [
        'I’m not sure what should be different.',
        ...aboutSteps(changed.topic, draft),
        'Tell me exactly, or change it in the step’s settings.',
      ]
    : [
        chance > POSSIBLE
          ? 'I’m not sure what you mean.'
          : 'I know neither a step nor an answer for that, as far as I understand it.',
        ...(choice ? [] : [textOn('Something else')]),
      ];
  return { ...say(...known), question: choice };
}

/** Answers what asks for no change: only what is surely asked is told by itself. */
export function tell(message: Message, draft: Draft, request: AssistantRequest): Plan {
  const isNew = message.settled.length === 0 && !message.isReply;
  const topics = topicsIn(message);
  const deeds = [...message.readings].filter(([label]) => isDeed(label) || isCommand(label));
  const likeliest = [...topics, ...deeds].sort(byChance);
  const sure = topics.flatMap(([topic, chance]) => (chance > (topic in ANSWERS ? ASKED : SURE) ? topic : []));
  // "Thanks" goes without saying beside an answer.
  const asked = sure.filter((topic, at) => at === 0 || topic in ANSWERS).slice(0, MOST);
  const answer = asked.length > 0 ? answersOn(asked, draft, request) : guess(likeliest, draft, request);
  const wished = deeds.flatMap(([label, chance]) => (label.startsWith('add ') && chance > LIKELY ? label : []));
  const question = answer.question ?? chooseAmong(wished, draft);
  const [[best, chance] = ['', 0]] = likeliest;
  const isWish = chance > DOUBTFUL && (isDeed(best) || isCommand(best)) && !isQuestion(message.text);
  // A complaint may be about what the last run has to say.
  const isPast =
    (asked.length === 0 && !isWish) || AFTER_A_RUN.includes(asked[0] ?? '') || chanceOf(message, RUN) > POSSIBLE;
  const isOpen = isNew && draft.length > 0 && !answer.calls.some(({ name }) => name === 'get_run_log');
  return {
    ...answer,
    calls: isPast && isOpen ? [...answer.calls, { name: 'get_run_log', input: {} }] : answer.calls,
    question: question && !message.settled.includes(question.question) ? question : undefined,
  };
}
