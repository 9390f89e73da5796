import { CERTAIN, LIKELY, POSSIBLE } from './certainty';
import type { Found } from './meaning/places';
import { read, spokenParts } from './meaning/reader';
import type { Message } from './message';
import { textOn } from './topics';

/** A part that asks for something less likely than this is mere talk. */
const ASKS = 0.6;
/** A part with less of what speaks for a label says nothing about it. */
const SHARE = 0.2;
/** More of them are a nuisance. */
const MOST = 2;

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
  for (const { start, end, asks, shareIn } of spokenParts(text, standing)) {
    const alone = read(text.slice(start, end).trim(), standing);
    const [topic = '', chance = 0] = [...alone].filter(([label]) => textOn(label)).sort((a, b) => b[1] - a[1])[0] ?? [];
    const isWish = asks > ASKS || (asks + chance) / 2 > ASKS + 0.05;
    const isHeard =
      used.some((value) => value.start < end && value.end > start) ||
      answered.some(([label, each]) => each > LIKELY && shareIn(label) > SHARE) ||
      // It can repeat what the answer is about.
      answered.some(([label]) => (alone.get(label) ?? 0) > POSSIBLE);
    const last = all.at(-1);
    const own = { start, end, asks, topic: chance > CERTAIN ? topic : '' };
    if (!isWish || isHeard) isOpen = false;
    else if (isOpen && last && (last.topic === own.topic || !own.topic))
      all.splice(-1, 1, { ...last, end, asks: Math.max(asks, last.asks) });
    else isOpen = all.push(own) > 0;
  }
  return all;
}
