import { median } from '../usual-values';
import { near, runsOf } from './area';
import type { Line, Word } from './lines';
import { SIDES, TABLES, WHITE } from './tolerances';

/**
 * Finds the texts of a line. Between two of them is more than a blank; or a blank only, where words begin at one place
 * behind texts of different lengths, since they have a reason for that.
 */
export function textsIn(lines: readonly Line[]): (words: readonly Word[]) => Word[][] {
  const usual = median(lines.flatMap(({ words }) => blanksOf(words))) || WHITE.gap / 2;
  const partsOf = (words: readonly Word[]): Word[][] => {
    const own = blanksOf(words);
    const middle = median(own);
    // The blanks of a justified line are wide, but all alike.
    const alike = own.filter((blank) => near(blank, middle, SIDES.alike));
    const blank = alike.length > 2 && alike.length > own.length * 0.7 ? Math.max(usual, middle) : usual;
    // Some justified lines are written without any.
    const isWritten = alike.length < (words.length - 1) * 0.7;
    return runsOf(
      words,
      (word, last) =>
        !word.isAfterCut &&
        (word.x0 - last.x1) / word.size <
          (isSign(last) ? SIDES.signed : word.isFirst && isWritten ? 0.05 : blank + SIDES.wider),
    );
  };
  const starts = new Map<number, Set<string>>();
  lines.forEach(({ words }, line) => {
    for (const [first, ...others] of partsOf(words)) {
      if (!first) continue;
      if (first !== words[0]) addTo(starts, Math.round(first.x0), `line ${line}`);
      others.forEach((word, index) => {
        if (!isSign(word) && !isSign(others[index - 1] ?? first))
          addTo(starts, Math.round(word.x0), `from ${Math.round(first.x0 / 2)}`);
      });
    }
  });
  const isStart = ({ x0 }: Word): boolean =>
    new Set([-1, 0, 1].flatMap((by) => [...(starts.get(Math.round(x0) + by) ?? [])])).size >= SIDES.leastStarts;
  return (words) => {
    const parts = partsOf(words);
    // A line without any white is a sentence, and so is a long part.
    const isWhole = (part: readonly Word[]): boolean => parts.length === 1 || part.length > TABLES.mostWords;
    return parts.flatMap((part) =>
      isWhole(part) ? [part] : runsOf(part, (word, last) => isSign(word) || isSign(last) || !isStart(word)),
    );
  };
}

function addTo(sets: Map<number, Set<string>>, key: number, value: string): void {
  const set = sets.get(key) ?? new Set();
  sets.set(key, set.add(value));
}

/** It belongs to the text or number beside it, as a box to tick or a currency does. */
const isSign = ({ text }: Word): boolean => /^[^\p{L}\p{N}]$/u.test(text);

/** In sizes of the letters. */
const blanksOf = (words: readonly Word[]): number[] =>
  words
    .slice(1)
    .map((word, index) => (word.x0 - (words[index]?.x1 ?? 0)) / word.size)
    .filter((blank) => blank > 0.1 && blank < WHITE.widestBlank);
