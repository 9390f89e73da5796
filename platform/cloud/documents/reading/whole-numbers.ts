import { around } from './area';
import { linesOf } from './lines';
import type { Word } from './lines';

/** Stands within a number; a usual blank parts two of them. */
const NUMBER_BLANK = '\u00A0';
/** In sizes of a letter: white as wide as that parts columns. */
const MAX_BLANK = 0.4;

const START = /^[^\p{L}\p{N}+]{0,2}[1-9]\d{0,2}$/u;
const GROUP = /^\d{3}(?:[.,]\d+)?[^\p{L}\p{N}]{0,2}$/u;
/** Thousands parted by another sign or by nothing: in such a document a blank parts two numbers. */
const OTHER_HABIT = /^\D*(?:[1-9]\d{0,2}([,.'’])\d{3}(?:\1\d{3})*(?:[.,]\d+)?|\d{4,}[.,]\d{1,2})\D*$/;
/** “1, 034.00” is how some typesetters set it. */
const [OPEN_START, OPEN_REST] = [/^\D?[1-9]\d{0,2}(?:,\d{3})*,$/, /^\d{3}(?:,\d{3})*\.\d+\D?$/];

/** The words of each page, in which a number with blanks between its thousands is one: if the document writes them so. */
export function withWholeNumbers(pages: readonly (readonly Word[])[]): Word[][] {
  const hasBlanks = !pages.some((words) => words.some(({ text }) => OTHER_HABIT.test(text)));
  return pages.map((words) => {
    const whole = new Map<Word, Word | undefined>();
    for (const pieces of linesOf(words).flatMap((line) => numbersIn(line.words, hasBlanks))) {
      const text = pieces.map((piece) => piece.text).join(pieces[0]?.text.endsWith(',') ? '' : NUMBER_BLANK);
      pieces.forEach((piece, index) =>
        whole.set(piece, index === 0 ? { ...piece, ...around(pieces), text } : undefined),
      );
    }
    return whole.size === 0 ? [...words] : words.flatMap((word) => (whole.has(word) ? (whole.get(word) ?? []) : word));
  });
}

/** The numbers that consist of several words. */
function numbersIn(words: readonly Word[], hasBlanks: boolean): Word[][] {
  const numbers: Word[][] = [];
  words.forEach((word, index) => {
    const last = words[index - 1];
    if (!last || word.isJoined || word.x0 - last.x1 > word.size * MAX_BLANK) return;
    const number = numbers.at(-1)?.at(-1) === last ? numbers.pop() : undefined;
    const isNext = number ? /^\d{3}$/.test(last.text) : START.test(last.text);
    const isWhole = OPEN_START.test(last.text)
      ? OPEN_REST.test(word.text)
      : hasBlanks && isNext && GROUP.test(word.text);
    if (isWhole) numbers.push([...(number ?? [last]), word]);
    else if (number) numbers.push(number);
  });
  // Two columns may stand as close; a blank that was written, or several, are within a number.
  return numbers.filter(
    ([first, second, ...others]) => others.length > 0 || second?.isSpaced || first?.text.endsWith(','),
  );
}
