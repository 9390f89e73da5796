import type { AssistantRequest } from './assistant-request';
import { DOUBTFUL, LIKELY, SURE } from './certainty';
import { commandsIn, isCommand, obey } from './commands';
import { Draft } from './draft';
import { Editor } from './editor';
import { isForeign } from './meaning/everyday';
import { isDeed, read } from './meaning/reader';
import type { Readings } from './meaning/reader';
import { chanceToStay } from './message';
import type { Message } from './message';
import { DO_THAT, WHAT } from './questions';
import type { Asked } from './questions';
import { withoutSecrets } from './reading/secrets';
import { isSecret, termsIn } from './reading/terms';
import type { Term } from './reading/terms';
import { isCertain, isGuarded } from './safeguards';
import { answersBeside, isTopic, tell } from './telling';
import type { Plan } from './telling';
import { EVERY_FILE } from './topics';
import { withMemory } from './undo';

/** Nobody types these by the way: what no step has taken of them wasn’t understood. */
const isTyped = (term: Term): boolean =>
  isSecret(term) || ['author', 'keywords', 'pages', 'subject', 'title'].includes(term.kind);

/** How likely it is that every deed was read as it was meant, and none was missed. */
const chanceOfAll = ({ readings }: Message): number =>
  [...readings].reduce(
    (all, [label, chance]) => (isDeed(label) || isCommand(label) ? all * Math.max(chance, 1 - chance) : all),
    1,
  );

/** "Half of them are upside down": no step can tell files apart. */
const PARTLY =
  /\b(?:half|some|a few|most|several|three|two) of (?!each)\b|\bonly (?:the|those) \w+ (?:about|from|of|with)\b/i;
/** "Can you make it smaller?" is a wish. */
const POLITE = /\b(?:can|could|will|would) (?:yo?u|u|it|we)\b|\bplease\b|\bpls\b|\bplz\b/i;
/** A question changes nothing that stands, whether or not it has its sign. */
const isQuestion = (text: string): boolean =>
  /\?|^(?:will|does|do|did|is|are|was|were|what|which|why|how|where|when|who)\b/i.test(text) && !POLITE.test(text);

/** What else may have been meant. */
function perhapsAlso({ readings }: Message, draft: Draft): string[] {
  const more = [...readings].flatMap(([label, chance]) =>
    label.startsWith('add ') && chance > DOUBTFUL && chance <= LIKELY ? `“${draft.nameOf(label.slice(4))}”` : [],
  );
  return more.length > 0 ? [`If you also want ${more.join(' or ')}, tell me.`] : [];
}

/** What was picked needs no reading. */
const readingsOf = ({ text, picked, left }: Asked, standing: readonly string[]): Readings =>
  new Map([
    ...read(text, standing),
    ...left.map((label) => [label, 0] as const),
    ...picked.map((label) => [standing.includes(label.slice(4)) ? label.replace('add', 'change') : label, 1] as const),
  ]);

/** One rule for everything: what is sure is done, and all else is offered. */
export function planFor(asked: Asked, request: AssistantRequest): Plan {
  const { text, settled, isAgreed } = asked;
  if (isForeign(text)) return { calls: [], notes: ['I understand only English.'], question: WHAT };
  const draft = new Draft(request, text);
  const readings = readingsOf(asked, draft.ids);
  const known = draft.knownBeside((id) => chanceToStay({ readings }, id) > LIKELY);
  const message: Message = { text, settled, terms: termsIn(text, known), readings };
  if (isTopic(text)) return tell(message, draft, request);
  if (commandsIn(message).includes('new')) draft.startNew();
  const editor = new Editor(draft, message);
  const left = editor.carryOut().filter(isTyped);
  const { told, question, isUnsure } = editor.changes;
  const isPartly = PARTLY.test(text) && draft.calls.length > 0;
  if (isPartly) told.push(EVERY_FILE);
  if (question && !settled.includes(question.question)) return { calls: [], notes: [...new Set(told)], question };
  const [others, replies] = obey(message, draft, request);
  const calls = withMemory([...draft.calls, ...others], draft.lengthBefore > 0);
  const notes = [...new Set([...told, ...replies])];
  // Whoever agrees has read all this, and whoever has picked an answer was understood.
  if (isAgreed && calls.length > 0) return { calls, notes: [] };
  if (calls.length + notes.length === 0) return tell(message, draft, request);
  notes.push(...answersBeside(message, draft, request).filter((answer) => !notes.includes(answer)));
  const doubts = left.map((term) => `“${withoutSecrets(text.slice(term.start, term.end))}”`);
  if (doubts.length > 0) notes.push(`I didn’t understand ${doubts.join(' and ')}.`);
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  // A first workflow that takes nothing away is soon changed.
  const isHarmless = draft.lengthBefore === 0 && !draft.ids.some(isGuarded);
  // What may have been meant as well can be said next, where a step is only added.
  const onlyAdds = calls.every(({ name, step = '' }) => name === 'add_step' && !isGuarded(step));
  const chance = onlyAdds
    ? Math.min(...calls.map(({ step = '' }) => chanceToStay(message, step)))
    : chanceOfAll(message);
  const isDoubtful = isUnsure || isPartly || doubts.length > 0 || (draft.lengthBefore > 0 && isQuestion(text));
  const isSure = settled.length > 0 || (chance > (isHarmless ? LIKELY : SURE) && !isDoubtful);
  if (isSure && isHarmless) notes.push(...perhapsAlso(message, draft));
  return isSure && (settled.length > 0 || calls.every((call) => isCertain(call, message)))
    ? { calls, notes }
    : deeds.length > 0
      ? { calls: [], notes: [...notes, `I would ${deeds.join(', ')}.`], question: DO_THAT }
      : { calls, notes };
}
