import * as z from 'zod';
import { LIKELY, SURE } from './certainty';
import { isCommand } from './commands';
import { read } from './meaning/reader';
import { isDeed } from './meaning/sides';
import { DO_THAT, NOT_NOW, OTHER, TYPED, isTopic } from './questions';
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

/** A question with all that its answer needs: the application gives back what it was asked with. */
const Question = z.object({
  question: z.string(),
  multiple: z.boolean().optional(),
  options: z.array(z.object({ label: z.string(), detail: z.string().optional(), means: texts, says: z.string() })),
  takes: z.enum(['pages', 'size', 'length']).optional(),
  asked: Asked,
  offer: z.string().optional(),
});
type Question = z.infer<typeof Question>;
type Option = Question['options'][number];

/** What is wanted after an answer to a question. */
export function withAnswer(input: unknown, answers: readonly string[]): Answered {
  const known = Question.safeParse(input).data;
  if (!known) return plain(sentences(...answers));
  const { question, multiple, options, takes, asked } = known;
  const [typed = ''] = answers;
  const reply = asMeant(typed);
  const pick = (...picked: readonly Option[]): Asked => withPicks(known, picked);
  const shown = answers.flatMap((answer) => options.find(({ label }) => label === answer) ?? []);
  if (shown.length === answers.length) return pick(...shown);
  const says = takes && TYPED[takes](reply);
  if (says !== undefined) return pick({ label: reply, means: [], says });
  const real = options.filter(({ label }) => label !== NOT_NOW.label && label !== OTHER.label);
  // The second option, or the second page?
  const isPage = /^[\d\s,.&-]+$/.test(reply) && /\bpages?\b/i.test(asked.text);
  const all = takes || isPage ? undefined : namedIn(reply, real);
  const named = multiple || all?.length === 1 ? all : undefined;
  // Nobody loses a step by a word before they have seen that.
  if (named?.some(({ means }) => means.some(isRemoval))) return { ...pick(...named), mustShow: true };
  if (named) return pick(...named);
  // Which of several, nobody can know.
  if (agrees(reply)) return real.length === 1 ? pick(...real) : multiple ? { ...pick(...real), mustShow: true } : asked;
  // "Yes, but keep the password" changes what was offered.
  const more = YES_AND.exec(reply)?.groups?.['more'];
  if (more ? !/^but\b/i.test(more) && REFUSES.test(more) && declines(more) : declines(reply)) return plain('');
  const isOffer = question === DO_THAT.question;
  if (more && real.length === 1) return { ...(isOffer ? asked : pick(...real)), reply: more, isYes: true };
  // What was picked before may be what is taken back.
  return { ...(isOffer ? plain(sentences(asked.text, asked.details)) : asked), reply };
}

function withPicks({ question, options, asked, offer }: Question, chosen: readonly Option[]): Asked {
  if (chosen.some(({ label }) => label === NOT_NOW.label)) return plain('');
  if (question === DO_THAT.question) return { ...asked, mustShow: true, agreed: offer };
  const picked = chosen.flatMap(({ means }) => means);
  const left = options.flatMap(({ means }) => means).filter((label) => !picked.includes(label));
  // These say all by themselves.
  const isClear = chosen.every(({ means }) => means.some((label) => isRemoval(label) || isTopic(label)));
  return {
    ...asked,
    text: isClear ? '' : asked.text,
    details: isClear ? '' : sentences(asked.details, ...chosen.map(({ says }) => says)),
    settled: [...asked.settled, question],
    picked: [...asked.picked, ...picked],
    left: picked.length > 0 ? [...asked.left, ...left] : asked.left,
  };
}

const isRemoval = (label: string): boolean => label.startsWith('remove ');

/** How people take up what they are offered, instead of pressing its button. */
const YES =
  /^(?:yes|yeah|yep|yup|y|sure|ok|okay|please|go|do|add|definitely|course|exactly|correct|absolutely|great|perfect)$/;
const BESIDE_YES =
  /^(?:pls|plz|thanks?|thx|you|it|that|this|so|ahead|on|for|of|them|all|now|then|i|we|want|would|be|good|nice)$/;
const YES_AND = /^\W*(?:yes|yeah|yep|yup|sure|ok(?:ay)?)\b\W*(?<more>.+)$/is;

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d'’]+/gu) ?? [];

function agrees(reply: string): boolean {
  const own = wordsOf(reply);
  return own.some((word) => YES.test(word)) && own.every((word) => YES.test(word) || BESIDE_YES.test(word));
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
const FILLING =
  /^(?:the|an?|of|them|it|this|that|th[eo]se|ones?|option|number|please|pls|just|only|yes|ok|pdfs?|files?)$/;

/** The options that a reply names, and nothing else: "all of them", "the first one", "ocr and the password". */
function namedIn(reply: string, real: readonly Option[]): Option[] | undefined {
  if (REFUSES.test(reply)) return undefined;
  const parts = reply.toLowerCase().split(/[,;&+]|\band\b|\bplus\b/);
  const named = parts.flatMap((part) => {
    const [first, ...others] = wordsOf(part).filter((word) => !FILLING.test(word));
    if (first === undefined) return [];
    if (first === 'all' || (first === 'both' && real.length === 2)) return [others.length === 0 ? real : []];
    const place = others.length === 0 ? placeOf(first) : undefined;
    if (place !== undefined) return [real.slice(place, place + 1 || undefined)];
    const stems = [first, ...others].map(stemOf);
    // "Merge them" takes no merging out.
    const found = real.filter(({ label, detail = '', means }) => {
      const own = wordsOf(`${label} ${detail}`).map(stemOf);
      return !means.some(isRemoval) && stems.every((stem) => own.includes(stem));
    });
    return [found.length === 1 ? found : []];
  });
  return named.length > 0 && named.every((each) => each.length > 0) ? named.flat() : undefined;
}
