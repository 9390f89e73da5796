import type { Character } from '../pdfium';
import { heightOf } from './area';
import type { Area } from './area';
import type { Word } from './lines';
import type { Upright } from './upright';

/** Hebrew, Arabic and their neighbours; figures in them run to the right. */
const RIGHT_TO_LEFT = /[\u0590-\u065F\u066D-\u06EF\u06FA-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/;
/** In letter sizes: a wider gap is a blank. */
const MIN_BLANK = 0.15;

export const runsLeft = (text: string): boolean => RIGHT_TO_LEFT.test(text);

/** The words of a line, sorted from the left, in the order of reading. */
export function inRunningOrder(words: readonly Word[]): Word[] {
  const isLeftward = words.filter(({ text }) => runsLeft(text)).length > words.length / 2;
  if (!isLeftward) return [...words];
  const runs: Word[][] = [];
  for (const word of words) {
    const last = runs.at(-1);
    if (last && !runsLeft(word.text) && !runsLeft(last[0]?.text ?? '')) last.push(word);
    else runs.push([word]);
  }
  return runs.reverse().flat();
}

const MARK = /^\p{M}$/u;
const RUNS_RIGHT = /[\p{L}\p{N}]/u;
const ALEF = /^[اأإآٱ]$/;
/** By how much letters of one line may stand higher or lower, in heights of them. */
const MAX_SHIFT = 0.35;

interface Letter extends Area {
  character: Character;
}

/**
 * The letters in the order in which they are read. Vowel signs and letters drawn as one confuse the library, which then
 * gives a line in pieces, from the wrong side or with blanks in its words: in such lines only the places count.
 */
export function inReadingOrder(characters: readonly Character[], upright: Upright): readonly Character[] {
  if (!characters.some(({ text }) => runsLeft(text))) return characters;
  const ordered: Character[] = [];
  let line: Character[] = [];
  let first: Area | undefined;
  const endLine = (): void => {
    if (!line.some(({ text }) => runsLeft(text))) ordered.push(...line);
    else ordered.push(...readLine(line.map((character) => ({ ...upright.toArea(character.box), character }))));
    line = [];
  };
  for (const character of characters) {
    if (character.text.trim()) {
      const area = upright.toArea(character.box);
      if (first && Math.abs(middleOf(area) - middleOf(first)) > MAX_SHIFT * heightOf(first)) {
        endLine();
        first = undefined;
      }
      first ??= area;
    }
    line.push(character);
  }
  endLine();
  return ordered;
}

const middleOf = ({ y0, y1 }: Area): number => (y0 + y1) / 2;

function readLine(letters: readonly Letter[]): Character[] {
  const drawn = letters.filter(({ character }) => character.text.trim()).sort(byPlace);
  const line: Character[] = [];
  let end = drawn[0]?.x0 ?? 0;
  for (const { character, x0, x1 } of drawn) {
    if (x0 - end > MIN_BLANK * character.size) line.push(blankAt(character));
    line.push(character);
    if (!MARK.test(character.text)) end = Math.max(end, x1);
  }
  const count = (isMeant: (character: Character) => boolean): number => line.filter(isMeant).length;
  const read =
    count(isLeftward) >= count(isRightward) ? fromRight(line) : turnRuns(line, isLeftward, isRightward, fromRight);
  const last = letters.at(-1)?.character;
  return last ? [...read, blankAt(last)] : read;
}

/** Two letters may be drawn as one. */
const byPlace = (a: Letter, b: Letter): number =>
  a.x0 + a.x1 - b.x0 - b.x1 || Number(ALEF.test(b.character.text)) - Number(ALEF.test(a.character.text));

export const blankAt = (character: Character): Character => ({ ...character, text: ' ', invented: true });
const isLeftward = ({ text }: Character): boolean => runsLeft(text);
const isRightward = ({ text }: Character): boolean => RUNS_RIGHT.test(text) && !runsLeft(text);

const fromRight = (line: readonly Character[]): Character[] =>
  turnRuns(line.toReversed(), isRightward, isLeftward, (run) => run.toReversed());

/** Turns what lies between two letters of a kind, without any of the other kind. */
function turnRuns(
  line: readonly Character[],
  isMeant: (character: Character) => boolean,
  isOther: (character: Character) => boolean,
  turn: (run: readonly Character[]) => Character[],
): Character[] {
  const result: Character[] = [];
  for (let at = 0; at < line.length;) {
    const start = line.findIndex((character, index) => index >= at && isMeant(character));
    if (start < 0) return [...result, ...line.slice(at)];
    const next = line.findIndex((character, index) => index > start && isOther(character));
    const end = line.slice(0, next < 0 ? line.length : next).findLastIndex(isMeant) + 1;
    result.push(...line.slice(at, start), ...turn(line.slice(start, end)));
    at = end;
  }
  return result;
}
