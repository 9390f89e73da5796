import { linesOf } from '../lines';
import type { Word } from '../lines';

/** Fewer are a part of the sentence. */
const MIN_DOTS = 5;
/** In letter sizes: dots that stand further apart are the empty cells of a table. */
const MOST_WHITE = 3;
const DOTS = /^[.·…]+$/u;

/** Without the dots that lead the eye from a text to its number: what stands behind them knows it. */
export function withoutLeaders(words: readonly Word[]): Word[] {
  return words.some(({ text }) => DOTS.test(text))
    ? linesOf(words).flatMap((line) => ledWords(line.words))
    : [...words];
}

function ledWords(words: readonly Word[]): Word[] {
  const result: Word[] = [];
  let dots: Word[] = [];
  for (const word of words) {
    if (DOTS.test(word.text)) {
      const last = dots.at(-1);
      if (last && word.x0 - last.x1 > MOST_WHITE * word.size) result.push(...dots.splice(0));
      dots.push(word);
    } else {
      // At the head of a line, no text is there that they lead from.
      const isLed = result.length > 0 && dots.reduce((sum, { text }) => sum + text.length, 0) >= MIN_DOTS;
      result.push(...(isLed ? [{ ...word, isLed }] : [...dots, word]));
      dots = [];
    }
  }
  // At the end of a line, they are there to write on, and so are all others in it.
  return dots.length > 0 ? [...words] : result;
}
