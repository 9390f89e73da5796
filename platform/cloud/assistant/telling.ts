import type { AssistantRequest } from './assistant-request';
import { isQuestion } from './certainty';
import type { Call, Draft } from './draft';
import type { Message } from './message';
import { WHAT, chooseAmong } from './questions';
import type { QuestionRow } from './questions';
import { textOf, topicIn } from './replies';
import { rowOf } from './steps';
import { HELP, TOPICS, UNKNOWN } from './topics';

export interface Plan {
  readonly calls: readonly Call[];
  /** What the person has to know beside what is done. */
  readonly notes: readonly string[];
  readonly question?: QuestionRow | undefined;
}

const ASKS =
  /^(?:\W*(?:hi|hey|hello|ok|and|so)(?: there)?\b)*\W*(?:what|which|who|when|where|how|why|is|are|do|does|did|has|will)s?\b|\?\W*$/i;

const THANKS = /\b(?:thank|thanks|thx|cheers)\b/i;

/** "What does this do?" */
const ASKS_FOR_ALL =
  /\bexplain\b|\b(?:what|which) (?:\w+ ){0,3}(?:does?|steps?|happens?|good for)\b|\bwhat (?:is|are|did)\b/i;
/** Below this, somebody may want something after all. */
const SURE_TALK = 0.8;
/** Less likely readings aren't worth a choice. */
const LIKELY = 0.08;

/** Answers what asks for no change, or offers what it may mean. */
export function tell(message: Message, draft: Draft, { currentWorkflow }: AssistantRequest): Plan {
  const { text, clauses, settled } = message;
  if (currentWorkflow.steps.length > 0 && ASKS_FOR_ALL.test(text))
    return { calls: [{ name: 'explain_workflow', input: {} }], notes: [] };
  const topic = topicIn(text);
  if (topic && topic.kind !== 'none') return { calls: [], notes: [textOf(topic, draft)] };
  const readings = clauses
    .flatMap((clause) => clause.readings.filter(({ chance }) => chance > LIKELY))
    .sort((a, b) => b.chance - a.chance);
  const isTop = (label: string): boolean => readings[0]?.label === label;
  const isSmallTalk =
    message.terms.length === 0 && clauses.every(({ what }) => what.label === 'none' && what.chance > SURE_TALK);
  if (isTop('none') && !isQuestioning(message) && isSmallTalk)
    return {
      calls: [],
      notes: [(THANKS.test(text) ? TOPICS['thanks'] : (topicIn(text, 'none') ?? TOPICS['greeting']))?.text ?? ''],
    };
  if (isTop('impossible')) return { calls: [], notes: [topicIn(text, 'impossible')?.text ?? UNKNOWN] };
  if (isTop('explain') || isQuestioning(message)) {
    const step = readings.find(({ label, chance }) => chance > 0.25 && rowOf(label))?.label;
    return {
      calls: [],
      notes: [topicIn(text, 'explain')?.text ?? (step ? draft.explain(step) : isTop('explain') ? HELP : UNKNOWN)],
    };
  }
  const choice =
    settled.length === 0
      ? chooseAmong(
          readings.slice(0, 4).map(({ label }) => label),
          draft,
        )
      : undefined;
  return { calls: [], notes: ['I’m not sure what you mean.'], question: choice ?? WHAT };
}

const isQuestioning = ({ text, clauses }: Message): boolean => clauses.some(isQuestion) || ASKS.test(text);
