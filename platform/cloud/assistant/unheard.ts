import { LIKELY } from './certainty';
import type { Found } from './meaning/places';
import { read, spokenParts } from './meaning/reader';
import type { Message } from './message';

/** A part that asks for something less likely than this is mere talk. */
const ASKS = 0.6;
/** A part with less of what speaks for a label says nothing about it. */
const SHARE = 0.2;
/** Read alone, it can repeat what the answer is about. */
const REPEATS = 0.3;
/** More of them are a nuisance. */
const MOST = 2;

/** What a message asks for and the answer makes nothing of, in its own words: “floor plan at the end”. */
export function unheardIn(
  { text, standing, readings }: Message,
  isAnswered: (label: string) => boolean,
  used: readonly Found[],
): string[] {
  const answered = [...readings].filter(([label]) => isAnswered(label));
  const isHeard = ({ start, end, shareIn }: ReturnType<typeof spokenParts>[number]): boolean => {
    if (used.some((value) => value.start < end && value.end > start)) return true;
    if (answered.some(([label, chance]) => chance > LIKELY && shareIn(label) > SHARE)) return true;
    const alone = read(text.slice(start, end).trim(), standing);
    return answered.some(([label]) => (alone.get(label) ?? 0) > REPEATS);
  };
  const groups: { start: number; end: number; asks: number }[] = [];
  let isOpen = false;
  for (const part of spokenParts(text, standing)) {
    const { start, end, asks } = part;
    const last = groups.at(-1);
    if (asks < ASKS || isHeard(part)) isOpen = false;
    else if (isOpen && last) groups.splice(-1, 1, { start: last.start, end, asks: Math.max(asks, last.asks) });
    else isOpen = groups.push({ start, end, asks }) > 0;
  }
  return groups
    .sort((a, b) => b.asks - a.asks)
    .slice(0, MOST)
    .sort((a, b) => a.start - b.start)
    .map(({ start, end }) => text.slice(start, end).replace(/^\s*(?:and|but|so|or)?\s+/i, ''));
}
