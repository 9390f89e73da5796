import type { AssistantRequest } from './assistant-request';
import { CERTAIN, LIKELY, SURE } from './certainty';
import { commandsIn, isCommand, obey } from './commands';
import { Draft } from './draft';
import type { Call } from './draft';
import { Editor } from './editor';
import { isForeign } from './meaning/everyday';
import { read } from './meaning/reader';
import type { Readings } from './meaning/reader';
import { isDeed } from './meaning/sides';
import type { Standing } from './meaning/standing';
import type { Message } from './message';
import { DO_THAT, WHAT } from './questions';
import type { Asked } from './questions';
import { neededFor } from './safeguards';
import { FINDERS } from './steps';
import { answersBeside, isTopic, tell } from './telling';
import type { Plan } from './telling';
import { textOn } from './topics';
import { withMemory } from './undo';
import { unheardIn } from './unheard';

/** How likely it is that every deed was read as it was meant, with its values, and none was missed that can’t wait. */
const trustIn = ({ readings }: Message, { chance: all }: Editor, canWait: boolean): number =>
  [...readings].reduce(
    (trust, [label, chance]) =>
      (isDeed(label) || isCommand(label)) && (chance > LIKELY || !canWait)
        ? trust * Math.max(chance, 1 - chance)
        : trust,
    all,
  );

/** "Can you make it smaller?" is a wish. */
const POLITE = /\b(?:can|could|will|would) (?:yo?u|u|it|we)\b|\bplease\b|\bpls\b|\bplz\b/i;
/** A question changes nothing that stands, whether or not it has its sign. */
const isQuestion = (text: string): boolean =>
  /\?|^(?:will|does|do|did|is|are|was|were|what|which|why|how|where|when|who|can i)\b/i.test(text) &&
  !POLITE.test(text);

/** Whether a label is what these calls do, or what is told beside them. */
const isIn =
  (calls: readonly Call[], { readings }: Message) =>
  (label: string): boolean => {
    const steps = calls.map(({ step = '' }) => (FINDERS.includes(step) ? 'redact-pdf' : step));
    if (isCommand(label) || textOn(label)) return (readings.get(label) ?? 0) > LIKELY;
    return steps.some((step) => label.split(' ').includes(step) || (label === 'vague-pdf' && step.endsWith('-to-pdf')));
  };

/** What can’t be done, and the wishes that it is mistaken for. */
const IMPOSSIBLE: Readonly<Record<string, RegExp>> = {
  'certain-pages': /^(?:add|change) (?:delete-pages|split-pdf)/,
  'whose-names': /^(?:change|remove) redact-pdf/,
  'stamp-text': /^(?:change|remove) watermark-pdf/,
};

/** What was picked needs no reading. */
function readingsOf({ text, picked, left }: Asked, standing: Standing): Readings {
  const all = read(text, standing);
  const mistaken = Object.entries(IMPOSSIBLE).flatMap(([topic, labels]) =>
    (all.get(topic) ?? 0) > LIKELY ? [...all.keys()].filter((label) => labels.test(label)) : [],
  );
  return new Map([
    ...all,
    ...[...mistaken, ...left].map((label) => [label, 0] as const),
    ...picked.map((label) => [label.slice(4) in standing ? label.replace('add', 'change') : label, 1] as const),
  ]);
}

/** One rule for everything: what is sure is done, and all else is offered. */
export function planFor(asked: Asked, request: AssistantRequest): Plan {
  const { text, settled, isAgreed } = asked;
  if (isForeign(text)) return { calls: [], notes: ['I understand only English.'], question: WHAT };
  const draft = new Draft(request);
  const readings = readingsOf(asked, draft.standing);
  const message: Message = { text, settled, readings, picked: asked.picked, standing: draft.standing };
  if (isTopic(text)) return tell(message, draft, request);
  const commands = commandsIn(message);
  if (commands.includes('new')) draft.startNew();
  else if (commands.includes('clear')) draft.remove(...draft.ids.keys());
  const editor = new Editor(draft, message);
  editor.carryOut();
  const { told, question } = editor;
  if (question && !settled.includes(question.question)) return { calls: [], notes: [...new Set(told)], question };
  const [others, replies] = obey(message, draft, request);
  const calls = withMemory([...draft.calls, ...others], draft.lengthBefore > 0);
  const notes = [...new Set([...told, ...replies])];
  // Whoever agrees has read all this, and whoever has picked an answer was understood.
  if (isAgreed && calls.length > 0) return { calls, notes: [] };
  if (calls.length + notes.length === 0) return tell(message, draft, request);
  notes.push(...answersBeside(message, draft, request).filter((answer) => !notes.includes(answer)));
  const unheard = unheardIn(message, isIn(calls, message), editor.used);
  notes.unshift(...unheard.filter((each) => !notes.some((note) => each.endsWith(note))));
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  // Beside harmless steps that are only added, more can be said next.
  const isHarmless = (call: Call): boolean => call.name === 'add_step' && neededFor(call, draft, false) <= SURE;
  const trust = trustIn(message, editor, calls.every(isHarmless));
  // A question takes nothing away.
  const least =
    draft.lengthBefore === 0 || !isQuestion(text) ? 0 : calls.some(({ name }) => name === 'remove_step') ? 1 : CERTAIN;
  // "Delete everything" may mean the files, and thanks change nothing.
  const isVague = ['clear', 'thanks'].some((label) => draft.lengthBefore > 0 && (readings.get(label) ?? 0) > LIKELY);
  const isSure =
    !isVague &&
    !editor.mustShow &&
    !asked.isReply &&
    trust > least &&
    calls.every((call) => trust > neededFor(call, draft, unheard.length > 0 || text.includes('?')));
  if (deeds.length === 0 || settled.length > 0 || isSure) return { calls, notes };
  return trust > LIKELY
    ? { calls: [], notes: [...notes, `I would ${deeds.join(', ')}.`], question: DO_THAT }
    : tell(message, new Draft(request), request);
}
