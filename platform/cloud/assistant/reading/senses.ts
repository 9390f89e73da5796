import { isSlip, stemOf } from './stem';
import { ASIDE, FORMAT_NAMES, LIGHT, LIGHT_MEANINGS, MEANINGS } from './vocabulary';

/** How much depends on a word: nothing, something where only a part is meant, or everything. */
export type Weight = 'none' | 'some' | 'full';

export interface Sense {
  /** The same for all words that mean the same here. */
  readonly meaning: string;
  readonly weight: Weight;
}

/** By the word itself and by its stem. */
const senses = new Map<string, Sense>();
const learn = (words: string, senseOfWord: (word: string) => Sense): void => {
  for (const word of words.split(/\s+/)) {
    for (const form of word.length > 3 ? [word, stemOf(word)] : [word])
      if (!senses.has(form)) senses.set(form, senseOfWord(word));
  }
};
for (const [meaning, words] of Object.entries(LIGHT_MEANINGS)) learn(words, () => ({ meaning, weight: 'none' }));
learn(LIGHT, (word) => ({ meaning: word, weight: 'none' }));
for (const [meaning, words] of Object.entries(MEANINGS)) {
  learn(words, () => ({ meaning, weight: meaning === 'people' ? 'some' : 'full' }));
}
learn(FORMAT_NAMES, (word) => ({ meaning: word, weight: 'full' }));
learn(ASIDE, (word) => ({ meaning: word, weight: 'some' }));

const senseOf = (word: string): Sense | undefined => senses.get(word) ?? senses.get(stemOf(word));
const plainOf = (word: string): string => word.toLowerCase().replace(/['’]/g, '').replace(/ /g, '-');

/** The sense of a word that somebody typed, whatever its ending. An unknown one means itself. */
export function readWord(word: string): Sense {
  const plain = plainOf(word);
  return senseOf(plain) ?? slipOf(plain) ?? { meaning: /^\d+$/.test(plain) ? '#' : stemOf(plain), weight: 'full' };
}

export const isKnown = (word: string): boolean => senseOf(plainOf(word)) !== undefined;

/** The meaning of a word in a table's phrase. From then on it is known, and never taken for a slip. */
export function meaningOf(word: string): string {
  if (/^\W/.test(word)) return word;
  const sense = senseOf(word) ?? { meaning: stemOf(word), weight: 'full' };
  learn(word, () => sense);
  return sense.meaning;
}

/** In shorter words a slip often makes another real word, so only these verbs are corrected. */
const SHORTEST_SLIP = 6;
const SHORT_VERBS = 'merge combine convert split shrink compress rotate remove delete'.split(' ');

function slipOf(word: string): Sense | undefined {
  const stem = stemOf(word);
  if (stem.length < SHORTEST_SLIP) {
    const isNear = (verb: string): boolean =>
      verb[0] === word[0] && (isSlip(word, verb) || (word.length > 5 && isSlip(stem, stemOf(verb))));
    const verb = word.length < 4 ? undefined : SHORT_VERBS.find(isNear);
    return verb === undefined ? undefined : senseOf(verb);
  }
  for (const [known, sense] of senses) {
    const isNear = isSlip(stem, known) || isSlip(word, known);
    if (known.length >= SHORTEST_SLIP && known[0] === stem[0] && isNear) return sense;
  }
  return undefined;
}
