import { mostFrequent } from '../../usual-values';
import { around, near } from '../../area';
import type { Area } from '../../area';
import type { Line, Word } from '../lines';
import { inRunningOrder, runsLeft } from '../letters/right-to-left';

/** What stands between a word and the one before it where they are far apart. */
interface Tab {
  /** Where the text after it begins or, if it stands at the right side, ends. */
  at: number;
  isAtRight: boolean;
  /** Dots lead there, as in a table of contents. */
  hasDots: boolean;
}

export interface PlacedWord extends Word {
  tab?: Tab | undefined;
  /** For small letters above or below the others. */
  script?: 'super' | 'sub';
  /** What is added between its letters where it is written anew, in points, and whether a line break stands before it. */
  spacing?: number;
  isBroken?: boolean;
}

export interface TextLine extends Area {
  words: PlacedWord[];
}

/** The widest gap between two words of a sentence, in letter sizes; what stands further apart has its own place. */
const MAX_GAP = 2.5;
/** A number or sign in front of an entry may stand closer to it. */
const MARK_GAP = 0.4;
/** How large letters above or below the others are at most, and how far away from their height at least. */
const SMALL = 0.85;
const RAISED = 0.07;
/** Raised letters reach as high as large ones do, which are so high; smaller text in the middle of a line doesn't. */
const CAPITAL = 0.7;
/** How far usual letters reach above and below their line, in sizes of them. */
const ASCENT = 0.92;
const DESCENT = 0.23;
/** They follow their word without a blank, although they stand a little apart. */
const NO_GAP = 0.15;

const BULLET = /^(?:[•◦▪■□❍❑❒❖◆➔➢✓‣●○·∙*−–-]|\uF0B7|\uF0A7)$/u;
const NUMBER = /^\d{1,2}(?:\.\d{1,2})+$|^(?:\(?(?:\d{1,3}|\p{L}|[ivx]{1,5}|[IVX]{1,5})[.)]|\[\d{1,3}\])+$/u;

export const isBullet = (word: Word | undefined): boolean => !!word && BULLET.test(word.text);

/** Whether the word is the number or the sign in front of a list's entry. */
export const isMark = (word: Word | undefined): boolean => isBullet(word) || (!!word && NUMBER.test(word.text));

/** The words of a line as one types them: in the order of reading, with tabs to those that have a place of their own. */
export function textLine(line: Line, frame: Pick<Area, 'x0' | 'x1'>): TextLine {
  const area = { ...around([line]), ...heightsOf(line) };
  const raised = withScripts(line.words);
  if (raised.some(({ text }) => runsLeft(text))) return { ...area, words: inRunningOrder(raised) };
  const pieces = piecesOf(raised);
  const words = pieces.flatMap(([first, ...others], index): PlacedWord[] => {
    if (!first) return [];
    if (index === 0) return [first, ...others];
    const { x1 } = around([first, ...others]);
    const isAtRight =
      index === pieces.length - 1 && near(x1, frame.x1, first.size * 0.5) && first.x0 > (frame.x0 + frame.x1) / 2;
    return [{ ...first, tab: { at: isAtRight ? x1 : first.x0, isAtRight, hasDots: first.isLed === true } }, ...others];
  });
  return { ...area, words };
}

/** The size of most letters. */
export function sizeOf(words: readonly Word[]): number {
  const letters = new Map<number, number>();
  for (const { size, text } of words) letters.set(size, (letters.get(size) ?? 0) + text.length);
  return mostFrequent(letters) ?? 0;
}

/** What its usual letters take, or those of a size: fonts claim more or less room than that. */
export function heightsOf(
  { words, y0, y1 }: Omit<TextLine, 'x0' | 'x1'>,
  size = sizeOf(words),
): Pick<Area, 'y0' | 'y1'> {
  const base = words.find((word) => !word.script && near(word.size, size, 0.1))?.base;
  return base === undefined ? { y0, y1 } : { y0: base - ASCENT * size, y1: base + DESCENT * size };
}

/** Marks the raised and lowered letters of a line, which then have the size of the others. */
export function withScripts(words: readonly Word[]): PlacedWord[] {
  const size = sizeOf(words);
  const base = words.find((word) => near(word.size, size, 0.1))?.base;
  const placed: PlacedWord[] = [];
  for (const [index, word] of words.entries()) {
    const last = placed.at(-1);
    const gap = last ? word.x0 - last.x1 : Infinity;
    // What stands apart is a text of its own in smaller letters, and so is what follows it, or a line that begins so.
    const isOwn = last
      ? gap > size || (!last.script && last.size < size * SMALL)
      : (words[index + 1]?.size ?? size) < size * SMALL;
    const isSmall = word.size < size * SMALL && !isOwn && !isBullet(word);
    const up = isSmall && base !== undefined && word.base !== undefined ? base - word.base : 0;
    const isJoined = word.isJoined === true || gap < size * NO_GAP;
    const isRaised = Math.abs(up) >= size * RAISED && (up < 0 || up > 0.75 * CAPITAL * (size - word.size));
    placed.push(isRaised ? { ...word, size, script: up > 0 ? 'super' : 'sub', isJoined } : word);
  }
  return placed;
}

function piecesOf(words: readonly PlacedWord[]): PlacedWord[][] {
  const pieces: PlacedWord[][] = [];
  for (const word of words) {
    const piece = pieces.at(-1);
    const last = piece?.at(-1);
    const gap = word.x0 - (last?.x1 ?? word.x0);
    // “11. 11. 2011” is a date.
    const isMarked = pieces.length === 1 && !piece?.[1] && isMark(last) && (isBullet(last) || !/^\d/.test(word.text));
    const isAfterMark = isMarked && gap > MARK_GAP * word.size;
    if (piece && !word.isLed && !isAfterMark && gap < MAX_GAP * word.size) piece.push(word);
    else pieces.push([word]);
  }
  return pieces;
}
