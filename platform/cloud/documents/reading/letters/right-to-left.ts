import type { Character } from '../../pdfium';
import { heightOf, near, runsOf } from '../../area';
import type { Area } from '../../area';
import type { Word } from '../lines';
import type { Upright } from '../upright';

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
/** From a letter that is read from the right (“l”) to the last one before any other (“r”), and the other way round. */
const LEFTWARD = /l(?:[^r]*l)?/g;
const RIGHTWARD = /r(?:[^l]*r)?/g;

interface Letter extends Area {
  character: Character;
}

/**
 * The letters in the order in which they are read. Vowel signs and letters drawn as one confuse the library, which then
 * gives a line in pieces, from the wrong side or with blanks in its words: in such lines only the places count.
 */
export function inReadingOrder(characters: readonly Character[], upright: Upright): readonly Character[] {
  if (!characters.some(({ text }) => runsLeft(text))) return characters;
  const isDrawn = ({ text }: Character): boolean => text.trim() !== '';
  const lines = runsOf(characters, (character, _, line) => {
    const first = line.find(isDrawn);
    if (!first || !isDrawn(character)) return true;
    const [area, start] = [character, first].map(({ box }) => upright.toArea(box)) as [Area, Area];
    return near(area.y0 + area.y1, start.y0 + start.y1, 2 * MAX_SHIFT * heightOf(start));
  });
  return lines.flatMap((line) =>
    line.some(({ text }) => runsLeft(text))
      ? readLine(line.map((character) => ({ ...upright.toArea(character.box), character })))
      : line,
  );
}

function readLine(letters: readonly Letter[]): Character[] {
  const drawn = letters.filter(({ character }) => character.text.trim()).sort(byPlace);
  const line: Character[] = [];
  let end = drawn[0]?.x0 ?? 0;
  for (const { character, x0, x1 } of drawn) {
    if (x0 - end > MIN_BLANK * character.size) line.push(blankAt(character));
    line.push(character);
    if (!MARK.test(character.text)) end = Math.max(end, x1);
  }
  const kinds = line.map(({ text }) => (runsLeft(text) ? 'l' : RUNS_RIGHT.test(text) ? 'r' : ' '));
  const isLeftward = kinds.filter((kind) => kind === 'l').length >= kinds.filter((kind) => kind === 'r').length;
  const read = isLeftward
    ? turnRuns(line.toReversed(), kinds.toReversed(), RIGHTWARD)
    : turnRuns(line, kinds, LEFTWARD);
  const last = letters.at(-1)?.character;
  return last ? [...read, blankAt(last)] : read;
}

/** Two letters may be drawn as one. */
const byPlace = (a: Letter, b: Letter): number =>
  a.x0 + a.x1 - b.x0 - b.x1 || Number(ALEF.test(b.character.text)) - Number(ALEF.test(a.character.text));

export const blankAt = (character: Character): Character => ({ ...character, text: ' ', invented: true });

function turnRuns(line: readonly Character[], kinds: readonly string[], run: RegExp): Character[] {
  const result = [...line];
  for (const { 0: found, index } of kinds.join('').matchAll(run)) {
    const end = index + found.length;
    result.splice(index, found.length, ...line.slice(index, end).reverse());
  }
  return result;
}
