import type { Character } from '../../pdfium';
import { heightOf, near, runsOf } from '../../area';
import type { Area } from '../../area';
import type { Word } from '../lines';
import type { Upright } from '../upright';

/** Hebrew, Arabic and their neighbours; figures in them run to the right. */
const RIGHT_TO_LEFT = /[\u0590-\u065F\u066D-\u06EF\u06FA-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
const RUNS_RIGHT = /[\p{L}\p{N}]/u;
/** From a letter that is read from the right (“l”) to the last one before any other (“r”), and the other way round. */
const LEFTWARD = /l(?:[^r]*l)?/g;
const RIGHTWARD = /r(?:[^l]*r)?/g;

type Text = Pick<Word, 'text'>;

export const runsLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/** A sign has the side of the text that it stands in. */
export const isSign = (text: string): boolean => !runsLeft(text) && !RUNS_RIGHT.test(text);

/** Whether most letters of a text are read from the right, however many words and figures of others are in it. */
export function isLeftward(texts: readonly Text[]): boolean {
  const letters = texts.flatMap(({ text }) => text.match(/\p{L}/gu) ?? []);
  return 2 * letters.filter(runsLeft).length > letters.length;
}

/** What stands on a line, sorted from the left, in the order of reading. */
export function inRunningOrder<T extends Text>(line: readonly T[]): T[] {
  // What it begins and ends with tells more than the names of others in it.
  const isLetter = ({ text }: T): boolean => /\p{L}/u.test(text);
  const ends = [line.find(isLetter), line.findLast(isLetter)].map((end) => runsLeft(end?.text ?? ''));
  const isTurned = ends[0] === ends[1] ? ends[0] : isLeftward(line);
  const result = isTurned ? line.toReversed() : [...line];
  const kinds = result.map(({ text }) => (runsLeft(text) ? 'l' : isSign(text) ? ' ' : 'r')).join('');
  for (const { 0: found, index } of kinds.matchAll(isTurned ? RIGHTWARD : LEFTWARD)) {
    const end = index + found.length;
    result.splice(index, found.length, ...result.slice(index, end).reverse());
  }
  return result;
}

const MARK = /^\p{M}$/u;
const LAM = 'ل';
/** By how much letters of one line may stand higher or lower, in heights of them. */
const MAX_SHIFT = 0.35;
/** In letter sizes: a wider gap is a blank. */
const MIN_BLANK = 0.15;

interface Letter extends Area {
  character: Character;
}

const isBlank = ({ character }: Letter): boolean => !character.text.trim();

/**
 * The letters in the order in which they are read. Vowel signs and letters drawn as one confuse the library, which then
 * gives a line in pieces, from the wrong side or with blanks in its words. Upside-down lines come from their end, and some
 * programs draw the letters of a second font after all others: in such lines only the places count.
 */
export function inReadingOrder(characters: readonly Character[], upright: Upright): Character[] {
  const letters = characters.map((character): Letter => {
    // One by one: to spread objects takes longer than all else.
    const { x0, y0, x1, y1 } = upright.placeInLine(character);
    return { x0, y0, x1, y1, character };
  });
  const lines = runsOf(letters, (letter, _, line) => {
    const first = line.find((other) => !isBlank(other));
    if (!first || isBlank(letter)) return true;
    const turn = letter.character.angle - first.character.angle;
    return (
      (turn === 0 || Math.cos(turn) > 0.99) &&
      near(letter.y0 + letter.y1, first.y0 + first.y1, 2 * MAX_SHIFT * heightOf(first))
    );
  });
  return lines.flatMap((line) => (isInOrder(line) ? line.map(({ character }) => character) : readLine(line)));
}

function isInOrder(line: readonly Letter[]): boolean {
  if (line.some(({ character }) => runsLeft(character.text))) return false;
  const drawn = line.filter((letter) => !isBlank(letter));
  if (drawn.every(({ x0, x1 }, at) => x0 + x1 >= 2 * (drawn[at - 1]?.x0 ?? x0))) return true;
  // What is written over other signs, as on a line to fill in, isn't part of them.
  return drawn.sort(byPlace).some(({ x0, x1 }, at) => {
    const last = drawn[at - 1];
    return last && x0 + x1 < 2 * last.x1 && x0 < (last.x0 + last.x1) / 2;
  });
}

function readLine(letters: readonly Letter[]): Character[] {
  const drawn = letters.filter((letter) => !isBlank(letter) || !letter.character.invented).sort(byPlace);
  const line: Character[] = [];
  let end = drawn[0]?.x0 ?? 0;
  for (const { character, x0, x1 } of drawn) {
    if (x0 - end > MIN_BLANK * character.size) line.push(blankAt(character));
    line.push(character);
    if (!MARK.test(character.text)) end = Math.max(end, x1);
  }
  const last = letters.at(-1)?.character;
  return last ? [...inRunningOrder(line), blankAt(last)] : line;
}

/** Two letters may be drawn as one, of which this is the first. */
const byPlace = (a: Letter, b: Letter): number =>
  a.x0 + a.x1 - b.x0 - b.x1 || Number(a.character.text === LAM) - Number(b.character.text === LAM);

export const blankAt = (character: Character): Character => ({ ...character, text: ' ', invented: true });
