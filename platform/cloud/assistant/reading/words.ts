import { QUOTED } from './quotes';
import { isSlip, stemOf } from './stem';
import { DOCUMENTS, LIGHT, MEANINGS } from './vocabulary';

export interface Word {
  /** As it was typed; for something in quotation marks, what stands between them. */
  readonly text: string;
  /** The same for all words that mean the same here. */
  readonly meaning: string;
  /** Says nothing by itself, so a phrase passes over it. */
  readonly light: boolean;
  readonly start: number;
  readonly end: number;
}

/** Stands for whatever was typed in quotation marks. */
const QUOTE = '""';
/** Stands for an unknown word with a capital, such as "Falcon". */
const NAME = '@';
/** Stands for a document that is called by its name. */
export const FILE_NAME = '.pdf';
/** Stands for a number that no phrase names. */
const NUMBER = '#';
/** Between two clauses. */
export const PAUSE = ',';
/** Between two sentences. */
export const STOP = '.';

/** Written apart or with signs, and yet one word. */
const COMPOUND =
  /\d+(?=[kmg]b\b)|(?:pdf[/-]?a|no[ -]one|e-mails?|black and white|ctrl[ +-]f|(?:mrs?|ms|dr|prof)\.|what(?:['’]?s| is) left|start again(?=\W+(?!please|now)\w))\b/;
const PLAIN = /[\p{L}\p{N}]+(?:['’.@_][\p{L}\p{N}]+)*/u;
// Every alternative begins with another character, so nothing is read twice.
const TOKENS = new RegExp(
  [
    QUOTED.source,
    `(?<word>${COMPOUND.source}|${PLAIN.source})`,
    /(?<stop>[.!?\n](?=\s|$))/.source,
    /(?<pause>[,;:()–—&+>→])/.source,
  ].join('|'),
  'giu',
);

export function wordsOf(text: string): Word[] {
  // The replacements are as long as what they replace, so that places in the text stay the same.
  const plain = text.replace(/[-=]>/g, 'to').replace(/\bas well as\b/gi, 'and       ');
  return [...plain.matchAll(TOKENS)].map((match): Word => {
    const { double, single, word, stop } = match.groups ?? {};
    const place = { start: match.index, end: match.index + match[0].length };
    const quoted = double ?? single;
    if (quoted !== undefined) return { text: quoted, meaning: QUOTE, light: false, ...place };
    if (word !== undefined) return { text: word, ...readWord(word, match.index === 0), ...place };
    return { text: match[0], meaning: stop === undefined ? PAUSE : STOP, light: false, ...place };
  });
}

type Sense = Pick<Word, 'meaning' | 'light'>;

/** By the word itself and by its stem. */
const senses = new Map<string, Sense>();
const learn = (words: string, senseOfWord: (word: string) => Sense): void => {
  for (const word of words.split(/\s+/)) {
    for (const form of [word, stemOf(word)]) if (!senses.has(form)) senses.set(form, senseOfWord(word));
  }
};
learn(LIGHT, (word) => ({ meaning: word, light: true }));
for (const [meaning, words] of Object.entries(MEANINGS)) learn(words, () => ({ meaning, light: false }));
learn(DOCUMENTS, () => ({ meaning: 'document', light: true }));

const senseOf = (word: string): Sense | undefined => senses.get(word) ?? senses.get(stemOf(word));

/** The sense of a word that somebody typed, whatever its ending. An unknown one means itself. */
function readWord(word: string, isFirst: boolean): Sense {
  const plain = word.toLowerCase().replace(/['’]/g, '').replace(/ /g, '-');
  const sense = senseOf(plain) ?? slipOf(plain);
  if (sense) return sense;
  if (/^\d+$/.test(plain)) return { meaning: NUMBER, light: false };
  if (/.\.(?:pdf|docx?|xlsx?|pptx?|png|jpe?g|tiff?|gif|svg|html?|csv|rtf|txt)$/.test(plain)) {
    return { meaning: FILE_NAME, light: false };
  }
  const isName = !isFirst && /^\p{Lu}\p{Ll}/u.test(word);
  return { meaning: isName ? NAME : stemOf(plain), light: false };
}

/** The meaning of a word in a table's phrase. From then on it is known, and never taken for a slip. */
export function meaningOf(word: string): string {
  const sense = senseOf(word) ?? { meaning: stemOf(word), light: false };
  learn(word, () => sense);
  return sense.meaning;
}

/** In shorter words a slip often makes another real word, so only these verbs are corrected. */
const SHORTEST_SLIP = 6;
const SHORT_VERBS = 'merge split shrink compress rotate remove delete'.split(' ');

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
