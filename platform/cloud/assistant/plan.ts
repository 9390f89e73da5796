import type { AssistantRequest } from './assistant-request';
import { CERTAIN, DOUBTFUL, LIKELY, SURE } from './certainty';
import { isCommand, obey } from './commands';
import { Draft } from './draft';
import type { Call } from './draft';
import { edit } from './editor';
import type { Editing } from './editing/editing';
import { obeyExactly } from './editing/step-places';
import { isForeign } from './meaning/everyday';
import { read } from './meaning/reader';
import type { Readings } from './meaning/reader';
import { isDeed } from './meaning/sides';
import { idsIn } from './meaning/standing';
import type { Standing } from './meaning/standing';
import type { Message } from './message';
import { DO_THAT, WHAT } from './questions';
import { sentences } from './replies';
import type { Asked } from './replies';
import { neededFor } from './safeguards';
import { asMeant } from './reading/corrections';
import { isQuestion } from './reading/manner';
import { FINDERS } from './steps';
import { answersBeside, tell } from './telling';
import type { Plan } from './telling';
import { textOn } from './topics';
import { withMemory } from './undo';
import { unheardIn } from './unheard';

/** How likely it is that every deed was read as it was meant, with its values, and none was missed that can’t wait. */
const trustIn = ({ readings }: Message, { chance: all }: Editing, canWait: boolean): number =>
  [...readings].reduce(
    (trust, [label, chance]) =>
      (isDeed(label) || isCommand(label)) && (chance > LIKELY || !canWait)
        ? trust * Math.max(chance, 1 - chance)
        : trust,
    all,
  );

/** Whether a label is what these calls do, or what is told beside them. */
const isIn =
  (calls: readonly Call[], { readings, standing }: Message) =>
  (label: string): boolean => {
    // "Merge first, and black out after that" moves one, and speaks of both.
    const others = calls.some(({ name }) => name === 'move_step') ? idsIn(standing) : [];
    const steps = [...calls.map(({ step = '' }) => step), ...others].map((id) =>
      FINDERS.includes(id) ? 'redact-pdf' : id,
    );
    if (label.startsWith('move ')) return calls.some(({ name }) => name === 'move_step');
    if (isCommand(label) || textOn(label)) return (readings.get(label) ?? 0) > LIKELY;
    // "Make PDFs" says nothing of the files that they come from.
    const makesPdfs = /^vague-pdf$|^add .*-to-pdf$/.test(label);
    // "The password is Elm#4x, take it off"
    const isLock = label.endsWith('protect-pdf');
    return steps.some(
      (step) =>
        label.split(' ').includes(step) ||
        (makesPdfs && step.endsWith('-to-pdf')) ||
        (isLock && step.endsWith('protect-pdf')),
    );
  };

/** What was picked needs no reading. */
function readingsOf({ text, picked, left }: Asked, standing: Standing): Readings {
  const all = text ? read(text, standing) : new Map<string, number>();
  return new Map([
    ...all,
    ...left.map((label) => [label, 0] as const),
    ...picked.map((label) => [label.slice(4) in standing ? label.replace('add', 'change') : label, 1] as const),
  ]);
}

/** One rule for everything: what is sure is done, and all else is offered. */
export function planFor(wish: Asked, request: AssistantRequest): Plan {
  const draft = new Draft(request);
  const said = asMeant(wish.text);
  const isExact = obeyExactly(said, draft);
  if (isExact && draft.calls.length === 0) return { calls: [], notes: [textOn('Does the order of the steps matter?')] };
  const asked = { ...wish, text: isExact ? '' : said };
  const { text, settled, agreed } = asked;
  if (isForeign(text)) return { calls: [], notes: ['I understand only English.'], question: WHAT };
  const besideOld = readingsOf(asked, draft.standing);
  const [chanceOfNew = 0, chanceOfNone = 0] = ['new', 'clear'].map((label) => besideOld.get(label));
  // "All steps except OCR"
  const isSome = /\b(?:except|but|(?:two|three|\d) steps)\b/i.test(text);
  const fresh = chanceOfNew > SURE ? 'new' : chanceOfNone > LIKELY && !isSome ? 'clear' : undefined;
  if (fresh === 'new') draft.startNew();
  else if (fresh) draft.remove(...draft.ids.keys());
  // "Forget it, start over" is no end.
  const readings = fresh
    ? new Map([...readingsOf(asked, draft.standing), [fresh, besideOld.get(fresh) ?? 0], ['never-mind', 0]])
    : besideOld;
  const message: Message = {
    text: sentences(text, asked.details),
    settled,
    readings,
    isReply: asked.mustShow ?? false,
    standing: draft.standing,
  };
  const editing = edit(draft, message);
  const { told, question } = editing;
  if (question && !settled.includes(question.question)) return { calls: [], notes: [...new Set(told)], question };
  const [others, replies, mustShow] = obey(message, draft, request);
  const calls = withMemory([...draft.calls, ...others]);
  const notes = [...new Set([...told, ...replies])];
  const deeds = calls.flatMap(({ deed }) => deed ?? []);
  const offer = `I would ${deeds.join(', ')}.`;
  // Whoever agrees has read all this. If the steps are others by now, it may come to something else.
  if (offer === agreed) return { calls, notes: [] };
  if (calls.length + notes.length === 0) return tell(message, draft, request);
  notes.push(...answersBeside(message, notes));
  const isAnswered = isIn(calls, message);
  // A step that stays after a fresh start is no call.
  const isKept = (label: string): boolean => fresh !== undefined && draft.ids.some((id) => label === `add ${id}`);
  const unheard = unheardIn({ ...message, text }, (label) => isAnswered(label) || isKept(label), editing.used);
  notes.unshift(...unheard.filter((each) => !notes.some((note) => each.endsWith(note))));
  // Beside harmless steps that are only added, more can be said next.
  const isHarmless = (call: Call): boolean => call.name === 'add_step' && neededFor(call, draft, false) <= SURE;
  const trust = trustIn(message, editing, (readings.get('undo') ?? 0) > SURE || calls.every(isHarmless));
  // A question takes nothing away.
  const isRemoval = calls.some(({ name }) => name === 'remove_step');
  const least = draft.lengthBefore > 0 && isQuestion(text) ? (isRemoval ? 1 : CERTAIN) : 0;
  const isSure =
    // "Delete everything" may mean the files.
    (fresh !== 'clear' || draft.lengthBefore === 0) &&
    !editing.mustShow &&
    !mustShow &&
    trust > least &&
    calls.every((call) => trust > neededFor(call, draft, unheard.length > 0 || text.includes('?')));
  if (deeds.length === 0 || (!asked.mustShow && ((settled.length > 0 && !editing.mustShow) || isSure)))
    return { calls, notes };
  // Half of those who seem to want a step gone want it changed.
  // Whoever sees what would be done sees what was missed.
  const isLikely =
    settled.length > 0 ||
    (trust > (isRemoval && !fresh ? Math.max(SURE, least) : DOUBTFUL) && trustIn(message, editing, true) > LIKELY);
  return isLikely ? { calls, notes, offer, question: DO_THAT } : tell(message, new Draft(request), request);
}
