import { linesOf } from './lines';
import type { Word } from './lines';

/** Fewer are a part of the sentence. */
const MIN_DOTS = 5;
/** In letter sizes: dots that stand further apart are the empty cells of a table. */
const MOST_WHITE = 3;
const DOTS = /^[.·…]+$/u;
const PARTS = /^(.*?)([.·…]{5,})(.*)$/u;

/** Without the dots that lead the eye from a text to its number: what stands behind them knows it. */
export function withoutLeaders(words: readonly Word[]): Word[] {
  return words.some(({ text }) => DOTS.test(text) || PARTS.test(text))
    ? linesOf(words).flatMap((line) => ledWords(line.words.flatMap(partsOf)))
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
      const isLed = dots.reduce((sum, { text }) => sum + text.length, 0) >= MIN_DOTS;
      result.push(...(isLed ? [{ ...word, isLed }] : [...dots, word]));
      dots = [];
    }
  }
  // At the end of a line, they are there to write on.
  return [...result, ...dots];
}

/** Dots may touch the words that they stand between, and a dot is about as wide as half a letter. */
function partsOf(word: Word): Word[] {
  const [, before = '', dots = '', after = ''] = PARTS.exec(word.text) ?? [];
  if (!before && !after) return [word];
  const letter = (word.x1 - word.x0) / (before.length + dots.length / 2 + after.length);
  let x1 = word.x0;
  return [before, dots, after].flatMap((text, index) => {
    const x0 = x1;
    x1 += text.length * (index === 1 ? letter / 2 : letter);
    return text ? [{ ...word, text, x0, x1 }] : [];
  });
}
