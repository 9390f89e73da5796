import type { AssistantRequest } from './assistant-request';
import { LIKELY, POSSIBLE, SURE } from './certainty';
import { commandsIn, isCommand, obey } from './commands';
import { Draft } from './draft';
import { Editor } from './editor';
import { isForeign } from './meaning/everyday';
import { read } from './meaning/reader';
import type { Readings } from './meaning/reader';
import { isDeed } from './meaning/sides';
import type { Standing } from './meaning/standing';
import { chanceToStay } from './message';
import type { Message } from './message';
import { DO_THAT, WHAT, plain } from './questions';
import type { Asked } from './questions';
import { isCertain, isGuarded } from './safeguards';
import { answersBeside, isTopic, tell } from './telling';
import type { Plan } from './telling';
import { withMemory } from './undo';

/** How likely it is that every deed was read as it was meant, and none was missed. */
const chanceOfAll = ({ readings }: Message): number =>
  [...readings].reduce(
    (all, [label, chance]) => (isDeed(label) || isCommand(label) ? all * Math.max(chance, 1 - chance) : all),
    1,
  );

/** "Only the invoices", "one for each client", "half of them are upside down": no step can tell files apart. */
const ALL_ALIKE = ['Which files does it take?', 'groups', 'How are pages turned?'];
/** "Can you make it smaller?" is a wish. */
const POLITE = /\b(?:can|could|will|would) (?:yo?u|u|it|we)\b|\bplease\b|\bpls\b|\bplz\b/i;
/** A question changes nothing that stands, whether or not it has its sign. */
const isQuestion = (text: string): boolean =>
  /\?|^(?:will|does|do|did|is|are|was|were|what|which|why|how|where|when|who)\b/i.test(text) && !POLITE.test(text);

/** Steps that may have been meant as well. */
function perhapsAlso({ readings }: Message, draft: Draft): string[] {
  const names = [...readings].flatMap(([label, chance]) => {
    const isPossible = label.startsWith('add ') && chance > POSSIBLE && chance <= LIKELY;
    return isPossible && draft.indexOf(label.slice(4)) === -1 ? `“${draft.nameOf(label.slice(4))}”` : [];
  });
  return names.length > 0 ? [`If you also want ${names.join(' or ')}, tell me.`] : [];
}

/** What was picked needs no reading. */
const readingsOf = ({ text, picked, left }: Asked, standing: Standing): Readings =>
  new Map([
    ...read(text, standing),
    ...left.map((label) => [label, 0] as const),
    ...picked.map((label) => [label.slice(4) in standing ? label.replace('add', 'change') : label, 1] as const),
  ]);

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
  if (asked.change !== undefined) {
    // What was offered counts as if it stood.
    const change = plain(asked.change);
    const second = { ...message, ...change, readings: read(change.text, draft.standing), standing: draft.standing };
    if (![...second.readings].some(([label, each]) => isDeed(label) && each > LIKELY)) return planFor(change, request);
    editor.change(second);
  }
  const { told, question } = editor;
  if (question && !settled.includes(question.question)) return { calls: [], notes: [...new Set(told)], question };
  const [others, replies] = obey(message, draft, request);
  const calls = withMemory([...draft.calls, ...others], draft.lengthBefore > 0);
  const notes = [...new Set([...told, ...replies])];
  // Whoever agrees has read all this, and whoever has picked an answer was understood.
  if (isAgreed && calls.length > 0) return { calls, notes: [] };
  if (calls.length + notes.length === 0) return tell(message, draft, request);
  notes.push(...answersBeside(message, draft, request).filter((answer) => !notes.includes(answer)));
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  // A first workflow that takes nothing away is soon changed.
  const isHarmless = draft.lengthBefore === 0 && !draft.ids.some(isGuarded);
  // What may have been meant as well can be said next, where a step is only added.
  const onlyAdds = calls.every(({ name, step = '' }) => name === 'add_step' && !isGuarded(step));
  const chance = onlyAdds
    ? Math.min(...calls.map(({ step = '' }) => chanceToStay(message, step)))
    : chanceOfAll(message);
  const isPartly = ALL_ALIKE.some((topic) => (readings.get(topic) ?? 0) > LIKELY);
  const isDoubtful = editor.chance < SURE || isPartly || (draft.lengthBefore > 0 && isQuestion(text));
  // "Remove step 2" names it exactly, but "step 1 worked without errors" doesn't.
  const isNamed =
    editor.isByPlace &&
    !asked.change &&
    calls.every(({ name, step }) =>
      name === 'remove_step' ? (readings.get(`remove ${step}`) ?? 0) > LIKELY : /^(?:move|get)_/.test(name),
    );
  const isSettled = settled.length > 0 || (isNamed && !isQuestion(text));
  const isSure = isSettled || (chance > (isHarmless ? LIKELY : SURE) && !isDoubtful);
  notes.push(...perhapsAlso(message, draft));
  return deeds.length === 0 || (isSure && (isSettled || calls.every((call) => isCertain(call, message, editor))))
    ? { calls, notes }
    : { calls: [], notes: [...notes, `I would ${deeds.join(', ')}.`], question: DO_THAT };
}
