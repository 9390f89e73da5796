import { candidatesIn } from '../reading/candidates';
import type { ValueKind } from '../reading/candidates';
import type { Word } from '../reading/words';

/** What a typed value may be for: a setting, or to be taken out of one that is a list. */
export interface Slot {
  /** With its step before it: "split-pdf pageIndices". */
  readonly name: string;
  readonly kind: ValueKind;
  readonly isList: boolean;
  readonly isGone: boolean;
}

/** A value, as the setting has it, and what it is for. */
export interface Found {
  readonly slot: Slot;
  readonly values: readonly string[];
  /** Where it stands in the text. */
  readonly start: number;
  readonly end: number;
}

/** For each word how likely it begins or continues a value, by the names below. */
export type Belongings = readonly ReadonlyMap<string, number>[];

/** A word that belongs to no value. */
export const NOTHING = '';
const beginningOf = ({ name, isGone }: Pick<Slot, 'name' | 'isGone'>): string => (isGone ? 'not ' : '') + name;
export const restOf = (beginning: string): string => `${beginning} …`;

interface Reading {
  readonly found: readonly Found[];
  /** How likely it is that these values are meant, and no others. */
  readonly chance: number;
}

/** The likeliest way in which the words of a text can be shared out among the settings of a step. */
export function valuesIn(
  text: string,
  words: readonly Word[],
  slots: readonly Slot[],
  belongings: Belongings,
): Reading {
  const chanceOf = (word: number, name: string): number => belongings[word]?.get(name) ?? 0;
  const names = slots.map(beginningOf).flatMap((name) => [name, restOf(name)]);
  const options = slots.flatMap((slot) =>
    candidatesIn(text, words, slot.kind).map(({ first, last, values }) => {
      const name = beginningOf(slot);
      let chance = chanceOf(first, name);
      for (let word = first + 1; word <= last; word += 1) chance *= chanceOf(word, restOf(name));
      const found = { slot, values, start: words[first]?.start ?? 0, end: words[last]?.end ?? 0 };
      return { first, last, chance, found };
    }),
  );
  let best: Reading = { found: [], chance: 1 };
  /** The best for the words before each one, and how likely all ways to share them out are together. */
  const before: Reading[] = [];
  const sums = [1];
  for (const at of words.keys()) {
    before.push(best);
    const isFree = 1 - names.reduce((sum, name) => sum + chanceOf(at, name), 0);
    best = { found: best.found, chance: best.chance * isFree };
    let sum = (sums[at] ?? 0) * isFree;
    for (const { first, last, chance, found } of options) {
      const start = before[first];
      if (last !== at || !start) continue;
      sum += (sums[first] ?? 0) * chance;
      // A setting that is no list takes one.
      const isTaken = !found.slot.isList && start.found.some(({ slot }) => slot === found.slot);
      if (!isTaken && start.chance * chance > best.chance)
        best = { found: [...start.found, found], chance: start.chance * chance };
    }
    sums.push(sum);
  }
  return { found: best.found, chance: best.chance / (sums.at(-1) ?? 1) };
}
