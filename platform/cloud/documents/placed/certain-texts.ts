import { around, groupsOf, heightOf, overlapAcross, overlapDown } from '../reading/area';
import type { Area } from '../reading/area';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';

/** In heights of a line: how far the next one of its text is. */
const NEXT = 1;
/** The share of a text's letters in lines that are certain: with fewer, all of it stays a picture. */
const LEAST = 0.6;

/** What was read for certain on a scan, by whole lines: letters that may be wrong would stand between right ones. */
export function certainTexts(words: readonly Word[]): Word[] {
  const lines = linesOf(words.filter(({ isRead }) => isRead)).flatMap((line) => line.parts.flatMap(withoutSpecks));
  const isNext = (line: Area, other: Area): boolean =>
    overlapAcross(line, other) > 0 && overlapDown(line, other) > -NEXT * Math.min(heightOf(line), heightOf(other));
  return groupsOf(lines, isNext).flatMap((text) => {
    const certain = text.filter((line) => line.words.every((word) => !word.isDoubtful || isSign(word)));
    return lettersIn(certain) < LEAST * lettersIn(text) ? [] : certain.flatMap((line) => line.words);
  });
}

const isSign = ({ text }: Word): boolean => !/[\p{L}\p{N}]/u.test(text);

/** A doubtful sign beside a text is dirt, or as good in the picture. */
function withoutSpecks({ words }: { words: readonly Word[] }): (Area & { words: Word[] })[] {
  const isText = (word: Word): boolean => !word.isDoubtful || !isSign(word);
  const own = words.slice(words.findIndex(isText), words.findLastIndex(isText) + 1);
  return words.some(isText) ? [{ ...around(own), words: own }] : [];
}

const lettersIn = (lines: readonly { words: readonly Word[] }[]): number =>
  lines.reduce((sum, { words }) => words.reduce((letters, { text }) => letters + text.length, sum), 0);
