import { around, overlapAcross, runsOf } from '../../area';
import { linesOf } from '../lines';
import type { Word } from '../lines';

/** Stands within a number; a usual blank parts two of them. */
const NUMBER_BLANK = '\u00A0';
/** In sizes of a letter: white as wide as that parts columns, and recognised words tell their sides less exactly. */
const MAX_BLANK = 0.4;
const MAX_READ_BLANK = 0.6;

const COUNT = /^\d{1,3}$/;
const FULL = /^\d{3}$/;
const START = /^[^\p{L}\p{N}+]{0,2}[1-9]\d{0,2}$/u;
const GROUP = /^\d{3}(?:[.,]\d+)?[^\p{L}\p{N}]{0,2}$/u;
/** Thousands parted by another sign or by nothing: in such a document a blank parts two numbers. */
const OTHER_SIGN = /^\D*[1-9]\d{0,2}([,.'’′])\d{3}(?:\1\d{3})*(?:[.,]\d+)?\D*$/;
const NO_SIGN = /^\D*\d{4,}[.,]\d{1,2}\D*$/;
/** The words of each page, in which a number with blanks between its thousands is one: if the document writes them so. */
export function withWholeNumbers(pages: readonly (readonly Word[])[]): Word[][] {
  // A scan’s blanks are easily overlooked.
  const isOther = ({ text, isRead }: Word): boolean => OTHER_SIGN.test(text) || (!isRead && NO_SIGN.test(text));
  if (pages.some((words) => words.some(isOther))) return pages.map((words) => [...words]);
  return pages.map((words) => {
    const numbers = linesOf(words).flatMap((line) => numbersIn(line.words));
    const starts = new Set(numbers.map(([first]) => first));
    const counts = words.filter((word) => !starts.has(word) && COUNT.test(word.text));
    // A blank that was written, or several, are within a number. Else two columns may stand as close: then others of the
    // first one stand by themselves.
    const isWhole = ([first, second, ...others]: readonly Word[]): boolean =>
      others.length > 0 ||
      second?.isSpaced === true ||
      !counts.some((count) => first && overlapAcross(count, first) > 0);
    const whole = new Map<Word, Word | undefined>();
    for (const pieces of numbers.filter(isWhole)) {
      const text = pieces.map((piece) => piece.text).join(NUMBER_BLANK);
      const objects = pieces.flatMap((piece) => piece.objects ?? []);
      pieces.forEach((piece, index) =>
        whole.set(piece, index === 0 ? { ...piece, ...around(pieces), text, objects } : undefined),
      );
    }
    return whole.size === 0 ? [...words] : words.flatMap((word) => (whole.has(word) ? (whole.get(word) ?? []) : word));
  });
}

/** The numbers that consist of several words. */
const numbersIn = (words: readonly Word[]): Word[][] =>
  runsOf(words, (word, last, { length }) => {
    const isClose = word.x0 - last.x1 <= word.size * (word.isRead ? MAX_READ_BLANK : MAX_BLANK);
    const isStart = (length > 1 ? FULL : START).test(last.text);
    return isClose && !word.isJoined && isStart && GROUP.test(word.text);
  }).filter(({ length }) => length > 1);
