import { around, heightOf, near, overlapDown, widthOf } from '../../area';
import type { Area } from '../../area';
import type { Line, Word } from '../lines';
import { isMark } from './text-lines';
import { PARTS, SIDES } from '../tolerances';

/** So many lines of one column may reach into the height of a line in another. */
const BESIDE = 3;

/**
 * How much of what stands beside each other begins together, from 0 to 1: the rows of a table do; texts that run on by
 * themselves, or merely stand beside each other, begin anywhere.
 */
export function stepOf(columns: readonly (readonly Line[])[], size: number): number {
  const running = columns.filter(isRunning);
  const places = columns.map((lines) => {
    const { x1 } = around(lines);
    return lines.map((line, at) => ({ line, isStart: !running.includes(lines) || !goesOn(lines[at - 1], line, x1) }));
  });
  let together = 0;
  let apart = 0;
  places.forEach((own, column) => {
    for (const others of places.filter((_, other) => other !== column)) {
      let at = 0;
      for (const { line } of own.filter(({ isStart }) => isStart)) {
        while ((others[at]?.line.y1 ?? Infinity) < line.y0) at += 1;
        const beside = others
          .slice(at, at + BESIDE)
          .find((place) => overlapDown(place.line, line) > heightOf(line) / 2);
        if (beside?.isStart && near(baseOf(beside.line), baseOf(line), size * PARTS.sameBase)) together += 0.5;
        else if (beside) apart += 1;
      }
    }
  });
  if (together + apart === 0) return 1;
  // Texts that run on begin together now and then, and where they are set in columns.
  return running.length > 1
    ? together / (together + PARTS.runningWeight * apart + PARTS.runningStarts)
    : together / (together + apart);
}

/** Fonts claim different room for the same letters. */
const baseOf = ({ words: [word], y1 }: Line): number => word?.base ?? y1;

type AnyLine = Area & { words: readonly Word[] } & Partial<Pick<Line, 'parts'>>;

/** Whether several lines go on in the next one. */
export function isRunning(lines: readonly AnyLine[]): boolean {
  const { x1 } = around(lines);
  return lines.filter((line, index) => goesOn(lines[index - 1], line, x1)).length >= PARTS.leastRunning;
}

/** Whether a sentence goes on in the next line, whose first word had no room in this one; of several texts, the last does. */
export function goesOn(line: AnyLine | undefined, next: AnyLine, right: number): boolean {
  const last = line && lastText(line);
  const below = lastText(next);
  const [word] = below.words;
  if (!last || !word || next.y0 - last.y1 > heightOf(last)) return false;
  return (
    hadNoRoom(last, word, right) &&
    isSentence(last.words) &&
    /^[^\p{L}\p{N}]*[\p{Ll}\p{Lo}]/u.test(word.text) &&
    !isMark(word)
  );
}

/** Whether a line was full before the next word. */
export const hadNoRoom = (line: Area, word: Word, right: number): boolean =>
  line.x1 + widthOf(word) + word.size * 0.2 > right - 1;

/** The blanks of a justified line are all alike, however wide they are. */
export const isOneText = ({ words, parts = [] }: AnyLine): boolean => {
  const whites = words.slice(1).flatMap((word, index) => (word.isJoined ? [] : word.x0 - (words[index]?.x1 ?? 0)));
  const isEven = whites.every((white) => near(white, whites[0] ?? 0, (words[0]?.size ?? 0) * SIDES.alike));
  return parts.length < 2 || (whites.length > 1 && isEven);
};

const lastText = (line: AnyLine): AnyLine => (isOneText(line) ? line : (line.parts?.at(-1) ?? line));

/** Chinese and Japanese have no blanks between their words. */
const isSentence = (words: readonly Word[]): boolean =>
  words.length > 2 || words.some(({ text }) => /\p{Lo}{5}/u.test(text));
