import type { AssistantRequest } from './assistant-request';
import { CERTAIN, DOUBTFUL, LIKELY, POSSIBLE, SURE } from './certainty';
import { Draft } from './draft';
import type { Call } from './draft';
import type { Message } from './message';
import { isCommand } from './commands';
import { isDeed } from './meaning/sides';
import { FROM_WHAT, INTO_WHAT, WHAT, chooseAmong, removalOf } from './questions';
import type { QuestionRow } from './questions';
import { STEP_ROWS, rowOf } from './steps';
import { leftToDo } from './summary';
import { ANSWERS, textOn } from './topics';
import { withMemory } from './undo';

export interface Plan {
  readonly calls: readonly Call[];
  /** Comes first where nobody knows whether the notes are what was asked for. */
  readonly doubt?: string | undefined;
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  readonly question?: QuestionRow | undefined;
}

const RUN = 'How did the run go?';
/** "The cover is missing": why is best told by the last run, if anything went wrong there. */
const AFTER_A_RUN = [
  ...['What if a file fails?', 'Where are the results?', 'Which files does it take?', 'How are files merged?'],
  ...['What can become a PDF?', 'How do the PDFs look?', 'Can I close it meanwhile?'],
];
/** What somebody may want to know who is angry. */
const AT_A_LOSS = [RUN, 'What do the steps do?', 'Can I undo a change?', 'Who else can help me?'];

const NEAREST = 'I’m not sure that I understand you. This comes closest of what I know:';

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
  send: (draft) => say(...checkFirst(draft), textOn('send')),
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

/** What was said too vaguely to know. */
const VAGUE: Readonly<Record<string, QuestionRow>> = {
  vague: WHAT,
  'vague-pdf': FROM_WHAT,
  'vague-secret': WHAT,
  'vague-convert': INTO_WHAT,
};

/** What the steps that a topic is about do in this workflow, or would do. */
function aboutSteps(topic: string, draft: Draft): string[] {
  const ids = STEP_ROWS.flatMap((row) => (topic === row.id || topic === row.topic ? row.id : []));
  const standing = ids.filter((id) => draft.indexOf(id) !== -1);
  return (standing.length > 0 ? standing : ids.slice(0, 1)).map((id) => draft.explain(id));
}

const answerOn = (topic: string, draft: Draft, request: AssistantRequest): Plan =>
  FACTS[topic]?.(draft, request) ?? {
    ...say(...aboutSteps(topic, draft), textOn(rowOf(topic)?.topic ?? topic)),
    question: VAGUE[topic],
  };

/** Takes out the step that somebody has picked for that. */
export function removePicked(text: string, request: AssistantRequest): Plan | undefined {
  const draft = new Draft(request);
  const picked = draft.ids.findLastIndex((id) => text === removalOf(id, draft));
  if (picked === -1) return undefined;
  draft.remove(picked);
  return { calls: withMemory(draft.calls, true), notes: [] };
}

/** What somebody may want to know, the likeliest first. */
const topicsIn = ({ text, readings }: Message): [topic: string, chance: number][] =>
  isTopic(text)
    ? [[text, 1]]
    : [...readings]
        .filter(([label]) => textOn(label) || FACTS[label] || VAGUE[label] || rowOf(label))
        .sort((a, b) => b[1] - a[1]);

/** Whether a text is one of ours, which people pick. */
export const isTopic = (text: string): boolean => text in ANSWERS || text === 'Something else';

/** What has to be said beside what is done. */
export const answersBeside = (message: Message, draft: Draft, request: AssistantRequest): readonly string[] =>
  topicsIn(message)
    .filter(([, chance]) => chance > LIKELY)
    .flatMap(([topic]) => textOn(topic) || answerOn(topic, draft, request).notes);

const removals = (ids: readonly string[]): string[] => ids.map((id) => `remove ${id}`);
const isDoubtful = ({ readings, settled }: Message, label: string): boolean =>
  settled.length === 0 && (readings.get(label) ?? 0) > DOUBTFUL;

/** Answers what asks for no change, or offers what it may mean. */
export function tell(message: Message, draft: Draft, request: AssistantRequest): Plan {
  const topics = topicsIn(message);
  const [[best, chance] = ['', 0]] = topics;
  if (isTopic(message.text)) return answerOn(message.text, draft, request);
  if (isDoubtful(message, 'undo'))
    return { ...say('I find no change of mine to take back.'), question: chooseAmong(removals(draft.ids), draft) };
  const isNew = message.settled.length === 0;
  const others = [...message.readings].filter(([label]) => isDeed(label) || isCommand(label));
  const likeliest = [...topics, ...others]
    .filter(([, each]) => each > POSSIBLE / 2)
    .sort((a, b) => b[1] - a[1])
    .map(([label]) => label);
  const choice = isNew ? chooseAmong(likeliest.slice(0, 4), draft) : undefined;
  // A complaint may be about what the last run has to say.
  const lookBack = (...calls: readonly Call[]): readonly Call[] =>
    isNew && draft.length > 0 && !calls.some(({ name }) => name === 'get_run_log')
      ? [...calls, { name: 'get_run_log', input: {} }]
      : calls;
  const isLikeliest = others.every(([, each]) => each < chance);
  const isOnly = isLikeliest && choice?.options.length === 2 && choice.options[0]?.label === best;
  // What is only told harms nobody, so being the likeliest is enough.
  if (isOnly || chance > (isLikeliest ? DOUBTFUL : LIKELY)) {
    const answer = answerOn(best, draft, request);
    // "Everything is black now!" may want its cause gone.
    const wished = others.flatMap(([label, each]) => (label.startsWith('add ') && each > LIKELY ? label : []));
    const doubtful = draft.ids.filter((id) =>
      [`change ${id}`, `remove ${id}`].some((label) => isDoubtful(message, label)),
    );
    const isComplaint = chance < CERTAIN && !message.text.includes('?');
    const question = answer.question ?? chooseAmong([...wished, ...(isComplaint ? removals(doubtful) : [])], draft);
    const isPast =
      AFTER_A_RUN.includes(best) ||
      (message.readings.get(RUN) ?? 0) > POSSIBLE ||
      (chance < SURE && answer.calls.length === 0);
    return {
      calls: isPast ? lookBack(...answer.calls) : answer.calls,
      doubt: chance < LIKELY && answer.notes.length > 0 ? NEAREST : undefined,
      notes: answer.notes,
      question,
    };
  }
  // "Fewer of them": the step is clear, but not what shall become of it.
  const changed = rowOf(/^change (.*)/.exec(likeliest[0] ?? '')?.[1] ?? '')?.id;
  const known = changed ? answerOn(changed, draft, request).notes : [];
  if (choice) return { calls: lookBack(), doubt: 'I’m not sure what you mean.', notes: known, question: choice };
  return changed
    ? { calls: lookBack(), notes: [...known, 'If that should be another way, tell me the new value.'] }
    : { calls: lookBack(), doubt: 'I didn’t understand that.', notes: [textOn('Something else')] };
}
