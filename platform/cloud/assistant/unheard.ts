import { CERTAIN, LIKELY, POSSIBLE } from './certainty';
import type { Found } from './meaning/values';
import { read, spokenParts } from './meaning/reader';
import { isDeed } from './meaning/sides';
import type { Message } from './message';
import { textOn } from './topics';

/** A part that asks for something less likely than this is mere talk. */
const ASKS = 0.6;
/** A part with less of what speaks for a label says nothing about it. */
const SHARE = 0.2;
/** More of them are a nuisance. */
const MOST = 2;

/** What keeps a wish to some files or cases: no step does that by itself, however well the wish was understood. */
const RESTRICTS =
  /\b(?:except|unless|only (?:if|when|for|from|by|th[eo]se)|(?:anything|everything|those|ones|files) (?:over|under|above|below|bigger|larger|smaller|older|newer|that|which|who|with\w*)|(?:leave|keep) the (?:rest|others?)|the (?:rest|others) (?:stays?|can|alone))\b/i;

const PAGES = /\bpages? \d+(?:(?:-|–| to | and |, )\d+)*/i;

interface Unheard {
  readonly start: number;
  readonly end: number;
  readonly asks: number;
  /** What is known about it. */
  readonly topic: string;
}

/** What a message asks for and the answer makes nothing of, in its own words: “floor plan at the end”. */
export function unheardIn(message: Message, isAnswered: (label: string) => boolean, used: readonly Found[]): string[] {
  const named = partsLeft(message, isAnswered, used)
    .sort((a, b) => b.asks - a.asks)
    .slice(0, MOST)
    .sort((a, b) => a.start - b.start)
    .map(({ start, end, topic }) => ({
      quote: `“${message.text.slice(start, end).replace(/^\s*(?:and|but|so|or)?\s+/i, '')}”`,
      known: textOn(topic),
    }));
  const unknown = named.flatMap(({ quote, known }) => (known ? [] : quote));
  // Whoever names pages wants something done to them, whatever else the sentence is about.
  const { 0: pages = '', index: at } = PAGES.exec(message.text) ?? { index: 0 };
  const isUsed = used.some(({ start, end }) => start < at + pages.length && end > at);
  if (pages && !isUsed && !named.some(({ quote }) => quote.includes(pages))) unknown.push(`“${pages}”`);
  return [
    ...(unknown.length > 0 ? [`I made nothing of ${unknown.join(' and ')}.`] : []),
    ...named.flatMap(({ quote, known }) => (known ? `${quote}: ${known}` : [])),
  ];
}

function partsLeft(
  { text, standing, readings }: Message,
  isAnswered: (label: string) => boolean,
  used: readonly Found[],
): Unheard[] {
  const answered = [...readings].filter(([label]) => isAnswered(label));
  const all: Unheard[] = [];
  let isOpen = false;
  for (const { start: from, end, asks, shareIn } of spokenParts(text, standing)) {
    const limit = RESTRICTS.exec(text.slice(from, end));
    const start = from + (limit?.index ?? 0);
    const alone = read(text.slice(start, end).trim(), standing);
    const [topic = '', chance = 0] = [...alone].filter(([label]) => textOn(label)).sort((a, b) => b[1] - a[1])[0] ?? [];
    const [likeliest = ''] =
      [...alone].filter(([label]) => isDeed(label) || label.startsWith('vague-')).sort((a, b) => b[1] - a[1])[0] ?? [];
    // "Rotate, split, password"
    const isStep = isDeed(likeliest) && (alone.get(likeliest) ?? 0) > CERTAIN;
    const isWish = isStep || asks > ASKS || (asks + chance) / 2 > ASKS + 0.05;
    // It can repeat what the answer is about.
    const isRepeated = answered
      .filter(([label]) => !limit || textOn(label))
      .some(([label, all]) => (all > LIKELY && shareIn(label) > SHARE) || (alone.get(label) ?? 0) > POSSIBLE);
    const isHeard =
      used.some((value) => value.start < end && value.end > start) ||
      (!limit && isAnswered(likeliest)) ||
      (isRepeated && !isStep);
    const last = all.at(-1);
    const own = { start, end, asks, topic: chance > CERTAIN ? topic : '' };
    if (!isWish || isHeard) isOpen = false;
    else if (isOpen && last && (last.topic === own.topic || !own.topic))
      all.splice(-1, 1, { ...last, end, asks: Math.max(asks, last.asks) });
    else isOpen = all.push(own) > 0;
  }
  return all;
}
