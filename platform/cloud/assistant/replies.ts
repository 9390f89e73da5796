import * as z from 'zod';
import { recordsIn } from './assistant-request';
import type { AssistantBlock } from './assistant-request';
import { LIKELY, SURE } from './certainty';
import { isCommand } from './commands';
import { read } from './meaning/reader';
import { isDeed } from './meaning/sides';
import { DO_THAT, NOT_NOW, OTHER, isOffer, isTopic, isRemoval, option, removalOf, rowOn } from './questions';
import { asMeant } from './reading/corrections';
import { placeOf } from './reading/page-numbers';
import { dataIn } from './reading/personal-data';
import { stemOf } from './reading/words';

const texts = z.array(z.string());
/** What is asked for by now. Each question keeps what it was asked about. */
export const Asked = z.object({
  text: z.string(),
  /** What answers to questions add, such as "6 pages": values alone, which change nothing of what is wanted. */
  details: z.string(),
  /** What was typed beside a question is shown before it is done. */
  mustShow: z.boolean().optional(),
  /** What the person has seen that it comes to, and wants. */
  agreed: z.string().optional(),
  /** Questions that it answers already. */
  settled: texts,
  /** What was picked, and what was left: no words have to be read for that. */
  picked: texts,
  left: texts,
});
export type Asked = z.infer<typeof Asked>;

/** The same after an answer. */
export interface Answered extends Asked {
  /** What was typed instead of picking an answer: a message beside the question. */
  readonly reply?: string;
  /** Whether it began with a yes to what was offered. */
  readonly isYes?: boolean;
}

export const sentences = (...all: readonly (string | undefined)[]): string => all.filter(Boolean).join('. ');

export const plain = (text: string, picked: readonly string[] = []): Asked => ({
  text: isTopic(text) ? '' : text,
  details: '',
  settled: [],
  picked: isTopic(text) ? [text] : [...picked],
  left: [],
});

/** An option as it was shown. */
interface Shown {
  readonly label: string;
  readonly detail: string;
}

/** A wish together with the answer to the question that it left open. */
export function withAnswer(
  wish: Asked,
  input: Readonly<Record<string, unknown>>,
  answers: readonly string[],
  blocks: readonly AssistantBlock[],
): Answered {
  const question = String(input['question']);
  const row = rowOn(question);
  const shown = recordsIn(input['options']).map(({ label, detail = '' }) => ({
    label: String(label),
    detail: String(detail),
  }));
  const [typed = ''] = answers;
  const reply = asMeant(typed);
  // The second option, or the second page?
  const isPage = /^[\d\s,.&-]+$/.test(reply) && /\bpages?\b/i.test(wish.text);
  const isShown = (answer: string): boolean => shown.some(({ label }) => label === answer);
  const labels = answers.every(isShown) ? answers : row?.typed || isPage ? undefined : namedIn(reply, shown);
  const value = row?.typed?.(reply);
  const pick = (picked: readonly string[]): Asked => withPicks(wish, input, picked, blocks);
  if (labels || value !== undefined) return pick(labels ?? [reply]);
  if (agrees(reply)) {
    const real = shown.filter(isReal).map(({ label }) => label);
    if (real.length === 1) return pick(real);
    // Which of several, nobody can know.
    return input['multiple'] === true ? { ...pick(real), mustShow: true } : wish;
  }
  // "Yes, but keep the password" changes what was offered.
  const more = YES_AND.exec(reply)?.groups?.['more'];
  if (more ? !/^but\b/i.test(more) && REFUSES.test(more) && declines(more) : declines(reply)) return plain('');
  if (row && isOffer(row)) {
    return more ? { ...plain('', row.options[0]?.means), reply: more, isYes: true } : { ...plain(''), reply };
  }
  if (question !== DO_THAT.question) return { ...wish, reply };
  // What was picked before may be what is taken back.
  return more ? { ...wish, reply: more, isYes: true } : { ...plain(sentences(wish.text, wish.details)), reply };
}

function withPicks(
  wish: Asked,
  { question, offer }: Readonly<Record<string, unknown>>,
  labels: readonly string[],
  blocks: readonly AssistantBlock[],
): Asked {
  const row = rowOn(String(question));
  const { options = [], typed } = row ?? {};
  if (labels.includes(NOT_NOW.label)) return plain('');
  if (row === DO_THAT) return { ...wish, mustShow: true, agreed: String(offer) };
  // These say all by themselves.
  const own = [
    ...blocks.map(({ id, name }) => option(removalOf(name), `remove ${id}`)),
    ...labels.filter(isTopic).map((topic) => option(topic, topic)),
  ];
  const chosen = labels.flatMap((answer) => [...own, ...options].find(({ label }) => label === answer) ?? []);
  const picked = chosen.flatMap(({ means }) => means);
  if (row && isOffer(row)) return plain(chosen[0]?.says ?? '', picked);
  const details = labels.map((answer) => chosen.find(({ label }) => label === answer)?.says ?? typed?.(answer));
  const left = options.flatMap(({ means }) => means).filter((label) => !picked.includes(label));
  const isClear = chosen.length === labels.length && chosen.every((each) => own.includes(each));
  return {
    ...wish,
    text: isClear ? '' : wish.text,
    details: isClear ? '' : sentences(wish.details, ...details),
    settled: [...wish.settled, String(question)],
    picked: [...wish.picked, ...picked],
    left: picked.length > 0 ? [...wish.left, ...left] : wish.left,
  };
}

const isReal = ({ label }: Shown): boolean => label !== NOT_NOW.label && label !== OTHER.label;

/** How people take up what they are offered, instead of pressing its button. */
const YES =
  'yes yeah yep yup y sure ok okay please go do add definitely course exactly correct absolutely great perfect';
const BESIDE_YES =
  'pls plz thanks thank thx you it that this so ahead on for of them all now then i we want would be good nice';
const YES_AND = /^\W*(?:yes|yeah|yep|yup|sure|ok(?:ay)?)\b\W*(?<more>.+)$/is;

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d'’]+/gu) ?? [];

function agrees(reply: string): boolean {
  const [yes, beside] = [YES, BESIDE_YES].map((words) => words.split(' ')) as [string[], string[]];
  const own = wordsOf(reply);
  return own.some((word) => yes.includes(word)) && own.every((word) => yes.includes(word) || beside.includes(word));
}

/** How they say that nothing shall happen, or not now. */
const REFUSES =
  /\b(?:no|nah|nope|not|never|none|nothing|neither|(?:do|does|ca|wo|is|are|did)n['’]?t|stop|halt|quit|exit|cancel|wait|hold on|hang on|hands off|let me|forget|leave|keep|stays?|ignore|later)\b/i;
/** "Not on page 1" says where instead. */
const PLACES = /\d|\b(?:first|last) (?:page|one)|\bcover\b/i;

/** Whether a reply wants nothing: it refuses, and asks for nothing by itself. */
function declines(reply: string): boolean {
  const alone = read(reply, {});
  const isLikely = (label: string): boolean => (alone.get(label) ?? 0) > LIKELY;
  if ([...alone.keys()].some((label) => (isDeed(label) || isCommand(label)) && isLikely(label))) return false;
  const isPlain = REFUSES.test(reply) && !PLACES.test(reply) && dataIn(reply).length === 0;
  return isPlain || isLikely('never-mind') || (alone.get('thanks') ?? 0) > SURE;
}

/** What says nothing of which option is meant. */
const FILLING = 'the a an of them it this these those that one ones option number please pls just only yes ok'.split(
  ' ',
);

/** The options that a reply names, and nothing else: "all of them", "the first one", "ocr and the password". */
function namedIn(reply: string, shown: readonly Shown[]): string[] | undefined {
  if (REFUSES.test(reply)) return undefined;
  const real = shown.filter(isReal);
  const parts = reply.toLowerCase().split(/[,;&+]|\band\b|\bplus\b/);
  const named = parts.flatMap((part) => {
    const [first, ...others] = wordsOf(part).filter((word) => !FILLING.includes(word));
    if (first === undefined) return [];
    if (first === 'all' || (first === 'both' && real.length === 2)) return [others.length === 0 ? real : []];
    const place = others.length === 0 ? placeOf(first) : undefined;
    if (place !== undefined) return [real.slice(place, place + 1 || undefined)];
    const stems = [first, ...others].map(stemOf);
    // "Merge them" takes no merging out.
    const found = real.filter(({ label, detail }) => {
      const own = wordsOf(`${label} ${detail}`).map(stemOf);
      return !isRemoval(label) && stems.every((stem) => own.includes(stem));
    });
    return [found.length === 1 ? found : []];
  });
  return named.length > 0 && named.every((each) => each.length > 0)
    ? named.flat().map(({ label }) => label)
    : undefined;
}
