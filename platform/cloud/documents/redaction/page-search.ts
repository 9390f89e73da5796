import { isDrawn } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { pageText } from '../reading/page-text';
import type { BoundingBox } from '../reading/upright';
import { WITHOUT_BLANKS } from '../reading/word-search';
import type { WordSearch } from '../reading/word-search';

/** In radians: how two letters stand to each other that follow a curve. */
const [LEAST_BEND, MOST_BEND] = [0.02, 1];

export interface ShownWord {
  text: string;
  boxes: BoundingBox[];
}

/**
 * Searches what a page shows twice: line by line, and in the order in which its letters were written. Only that keeps
 * a word together whose letters run around a seal, down the page or far apart.
 */
export function pageSearch(page: PdfPage): (search: WordSearch) => ShownWord[] {
  const { text, boxesOf, characters, toBoundingBox } = pageText(page);
  const letters = writtenLetters(characters);
  const written = letters.map((letter) => letter?.text ?? ' ').join('');
  const letterAt = letters.flatMap((letter) => Array<Character | undefined>(letter?.text.length ?? 1).fill(letter));
  return (search) => {
    const read = search(text).map(({ from, to }) => ({ text: text.slice(from, to), boxes: boxesOf(from, to) }));
    const known = read.flatMap(({ boxes }) => boxes);
    const others = search(written).map(({ from, to }) => ({
      text: written.slice(from, to),
      boxes: letterAt
        .slice(from, to)
        .flatMap((letter) => (letter ? [toBoundingBox(isDrawn(letter) ? letter.ink : letter.box)] : [])),
    }));
    return [...read, ...others.filter(({ boxes }) => !boxes.every((box) => known.some((other) => holds(other, box))))];
  };
}

/** Undefined stands for a blank. Letters that stand alone, or along a curve, have none between them. */
function writtenLetters(characters: readonly Character[]): (Character | undefined)[] {
  const isLetter = (at: number): boolean => Boolean(characters[at]?.text.trim());
  const isFree = (at: number): boolean =>
    (!isLetter(at - 1) && !isLetter(at + 1)) || WITHOUT_BLANKS.test(characters[at]?.text ?? '');
  let last = -1;
  return characters.flatMap((letter, at) => {
    if (!isLetter(at)) return [];
    const bend = Math.abs(letter.angle - (characters[last]?.angle ?? letter.angle));
    const isJoined = last === at - 1 || (isFree(last) && isFree(at)) || (bend > LEAST_BEND && bend < MOST_BEND);
    last = at;
    return isJoined ? [letter] : [undefined, letter];
  });
}

const holds = ([left, top, width, height]: BoundingBox, [x, y, across, down]: BoundingBox): boolean => {
  const [middleX, middleY] = [x + across / 2, y + down / 2];
  return middleX > left && middleX < left + width && middleY > top && middleY < top + height;
};
