import { runsOf, widthOf } from '../reading/area';
import type { PlacedWord } from '../reading/text-lines';
import { SOFT_HYPHEN, blankWidth, newWidth } from './letter-widths';

/** Programs differ by this share in how wide they draw a line. */
export const TOLERANCE = 0.012;
/** So boxes are wider than their text. */
const ROOM = 1 + 2 * TOLERANCE;
/** In points: nobody sees a smaller difference between two letters, and Word knows none. */
const STEP = 0.05;
const STEPS = 25;

/** How wide a word is drawn in its new font; letters above or below the line keep their width. */
export const drawnWidth = (word: PlacedWord): number =>
  word.script ? widthOf(word) : (newWidth(word) ?? widthOf(word));
export const gapBefore = (word: PlacedWord): number => (word.isJoined ? 0 : blankWidth(word));

/** The place of a paragraph whose lines shall end where they did. */
interface Room {
  width: number;
  /** How much further right the first line begins. */
  indent: number;
  /** How many words stand before the end of each line. */
  ends: readonly number[];
}

/**
 * What to add between two letters, in points: from the usual spacing outwards, the first with which all lines end where they
 * did, however exactly they are drawn; else one with which there are as many, or no more.
 */
export function spacingFor(words: readonly PlacedWord[], usual: number, room: Room): number | undefined {
  const spacings = Array.from({ length: STEPS }, (_, at) => usual + (at % 2 ? 1 : -1) * Math.ceil(at / 2) * STEP);
  const endsAt = (by: number): number[][] =>
    [-TOLERANCE, TOLERANCE].map((more) => lineEnds(words, by, room, ROOM + more));
  const found = spacings.map((by) => ({ by, ends: endsAt(by) }));
  const chosen =
    found.find(({ ends }) => ends.every((own) => own.join() === room.ends.join())) ??
    found.find(({ ends }) => ends.every((own) => own.length === room.ends.length)) ??
    found.find(({ ends: [own = []] }) => own.length <= room.ends.length);
  return chosen?.by;
}

/** Where the lines end that the words take in this share of the room. */
export function lineEnds(
  words: readonly PlacedWord[],
  spacing: number,
  room: Omit<Room, 'ends'>,
  share = ROOM,
): number[] {
  const ends: number[] = [];
  let x = room.indent;
  let count = 0;
  const isHeld = (word: PlacedWord, last: PlacedWord): boolean => !!word.isJoined && !/[-\u00AD]$/.test(last.text);
  for (const run of runsOf(words, isHeld)) {
    const [first, last] = [run[0], run.at(-1)] as [PlacedWord, PlacedWord];
    const width = run.reduce((sum, word) => sum + drawnWidth(word) + word.text.length * spacing, 0);
    const blank = count > 0 && !first.isJoined ? gapBefore(first) + spacing : 0;
    const hyphen = last.text.endsWith(SOFT_HYPHEN) ? (newWidth({ ...last, text: '-' }) ?? 0) : 0;
    if (count > 0 && x + blank + width + hyphen > room.width * share) {
      ends.push(count);
      x = width;
    } else x += blank + width;
    count += run.length;
  }
  return [...ends, count];
}
