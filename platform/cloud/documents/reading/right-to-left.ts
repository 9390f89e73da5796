import { around, near, overlapDown } from './area';
import type { Word } from './lines';

/** Hebrew, Arabic and their neighbours; figures in them run to the right. */
const RIGHT_TO_LEFT = /[\u0590-\u065F\u066D-\u06EF\u06FA-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
/** Between words and between letters, in sizes of them. */
const [MAX_BLANK, MIN_BLANK] = [0.9, 0.15];
const OPENING = new Map([
  [')', '('],
  [']', '['],
  ['}', '{'],
]);

export const runsLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/** Words that are read from the right become one with their neighbours, since all others are sorted from the left. */
export function joinPhrases(words: readonly Word[]): Word[] {
  const phrases: Word[] = [];
  for (const word of words.filter(({ text }) => runsLeft(text)).sort((a, b) => b.x1 - a.x1)) {
    const phrase = phrases.find(
      (other) => overlapDown(other, word) > 0 && near(other.x0, word.x1, other.size * MAX_BLANK) && word.x0 < other.x0,
    );
    if (!phrase) {
      phrases.push({ ...word });
      continue;
    }
    const blank = phrase.x0 - word.x1 > phrase.size * MIN_BLANK ? ' ' : '';
    const order = Math.min(phrase.order, word.order);
    Object.assign(phrase, around([phrase, word]), { text: phrase.text + blank + word.text, order });
  }
  if (phrases.length === 0) return [...words];
  const others = words.filter(({ text }) => !runsLeft(text)).map((word) => ({ ...word, text: turnBracket(word.text) }));
  return [...others, ...phrases].sort((a, b) => a.order - b.order);
}

/** The library takes the bracket after such a word for a part of it, and turns it round. */
const turnBracket = (text: string): string =>
  text.replace(/^[)\]}](?=\p{L})/u, (bracket) => OPENING.get(bracket) ?? bracket);
