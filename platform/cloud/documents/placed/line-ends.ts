import { runsOf, widthOf } from '../reading/area';
import type { PlacedWord } from '../reading/text-lines';
import { SOFT_HYPHEN, blankWidth, newWidth } from './letter-widths';

/** Programs differ by this share in how wide they draw a line. */
export const TOLERANCE = 0.012;
/** In points: nobody sees a smaller difference between two letters, and Word knows none. */
const STEP = 0.05;
const STEPS = 25;

/** How wide a word is drawn in its new font; letters above or below the line keep their width. */
export const drawnWidth = (word: PlacedWord): number =>
  word.script ? widthOf(word) : (newWidth(word) ?? widthOf(word));
export const gapBefore = (word: PlacedWord): number => (word.isJoined ? 0 : blankWidth(word));

/** In blanks: from here on, white between two words is there on purpose. */
const WIDE = 2;

/** A single line as one types it: white that is wider than a blank is several of them. */
export const withBlanks = <T extends { words: readonly PlacedWord[] }>(lines: readonly T[]): T[] =>
  lines.map((line) => (lines.length > 1 ? line : { ...line, words: line.words.flatMap(blanksBefore) }));

function blanksBefore(word: PlacedWord, index: number, words: readonly PlacedWord[]): PlacedWord[] {
  const last = words[index - 1];
  const count = last && !word.tab && !word.isJoined && !word.script ? (word.x0 - last.x1) / blankWidth(word) : 0;
  if (!last || count < WIDE) return [word];
  // One more stands between any two words.
  const text = ' '.repeat(Math.round(count) - 1);
  return [{ ...word, x0: last.x1, x1: word.x0, text, isJoined: true, line: undefined, isMarked: false }, word];
}

interface Room {
  width: number;
  /** How much further right the first line begins. */
  indent: number;
}

/** That of a paragraph whose lines shall end where they did. */
interface OwnRoom extends Room {
  /** The numbers of the words that begin them. */
  starts: readonly number[];
}

/** How wide the paragraph must be for each line to end with the same word as before; undefined where none is right. */
export function roomFor(
  words: readonly PlacedWord[],
  spacing: number,
  { width, indent, starts }: OwnRoom,
): number | undefined {
  let [least, most, x, open] = [0, Infinity, indent, 0];
  for (const { at, blank, own, hyphen } of piecesOf(words, spacing)) {
    if (at > 0 && starts.includes(at)) {
      least = Math.max(least, x + open);
      most = Math.min(most, x + blank + own + hyphen);
      x = own;
    } else x += (at > 0 ? blank : 0) + own;
    open = hyphen;
  }
  least = Math.max(least, x);
  const [from, to] = [least * (1 + TOLERANCE), most * (1 - TOLERANCE)];
  return from < to ? Math.min(to, Math.max(from, width)) : undefined;
}

/**
 * What to add between two letters, in points: from the usual spacing outwards, that with which the most lines begin with
 * the same words as they did, however exactly they are drawn, and never more lines if that can be.
 */
export function spacingFor(words: readonly PlacedWord[], usual: number, room: OwnRoom): number {
  const doubtOf = (by: number): number => {
    const wrong = [1 - TOLERANCE, 1, 1 + TOLERANCE].map((share) => {
      const starts = wrappedLines(words, by, room, share);
      const more = Math.max(0, starts.length - room.starts.length);
      return more * words.length + room.starts.filter((start) => !starts.includes(start)).length;
    });
    return Math.max(...wrong);
  };
  let best = { by: usual, doubt: doubtOf(usual) };
  for (let step = 1; step < STEPS && best.doubt > 0; step += 1) {
    const by = usual + (step % 2 ? -1 : 1) * Math.ceil(step / 2) * STEP;
    const doubt = doubtOf(by);
    if (doubt < best.doubt) best = { by, doubt };
  }
  return best.by;
}

/** The numbers of the words with which lines begin in this share of the room. */
export function wrappedLines(words: readonly PlacedWord[], spacing: number, room: Room, share = 1): number[] {
  const starts = [0];
  let x = room.indent;
  for (const { at, blank, own, hyphen } of piecesOf(words, spacing)) {
    if (at > 0 && x + blank + own + hyphen > room.width * share) {
      starts.push(at);
      x = own;
    } else x += (at > 0 ? blank : 0) + own;
  }
  return starts;
}

interface Piece {
  /** The number of its first word. */
  at: number;
  /** How wide the blank before it is, itself, and a hyphen that shows where a line ends with it. */
  blank: number;
  own: number;
  hyphen: number;
}

/** What stays together at the end of a line. */
function piecesOf(words: readonly PlacedWord[], spacing: number): Piece[] {
  const isHeld = (word: PlacedWord, last: PlacedWord): boolean => !!word.isJoined && !/[-\u00AD]$/.test(last.text);
  let next = 0;
  return runsOf(words, isHeld).map((run) => {
    const [first, last] = [run[0], run.at(-1)] as [PlacedWord, PlacedWord];
    const at = next;
    next += run.length;
    return {
      at,
      blank: first.isJoined ? 0 : gapBefore(first) + spacing,
      own: run.reduce((sum, word) => sum + drawnWidth(word) + word.text.length * spacing, 0),
      hyphen: last.text.endsWith(SOFT_HYPHEN) ? (newWidth({ ...last, text: '-' }) ?? 0) : 0,
    };
  });
}
