import { isDrawn } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { pageText } from '../reading/search/page-text';
import type { TextLine } from '../reading/search/page-text';
import type { BoundingBox } from '../reading/upright';
import { WITHOUT_BLANKS } from '../folded-text';
import { JOINT } from '../reading/search/word-search';
import type { WordSearch } from '../reading/search/word-search';
import { linesInTurn } from './joined-lines';
import type { Place } from './spelled-words';

/** In radians: how two letters stand to each other that follow a curve. */
const LEAST_BEND = 0.02;
const MOST_BEND = 1;

/** No phrase goes on over so many signs. */
const APART = '\n||||\n';
/** Of a page's own lines, how many may end what goes on behind it, since notes may stand below that. */
const MOST_ENDS = 4;
/** A word that two lines part. */
const PARTED = new RegExp(`\\p{L}${JOINT}\\p{L}`, 'u');
/** In letters: what is as long, stands nowhere by chance; for each side on which other letters touch it. */
const DISTINCT = 6;

export interface ShownWord {
  text: string;
  places: Place[];
  /** Whether other letters touch it where lines part it, so that it may go on elsewhere. */
  isOpen?: boolean;
}

interface Line extends TextLine {
  placesOf(from: number, to: number): Place[];
}

/**
 * Searches what pages show, one after the other, in three ways: line by line; in the order in which the letters were
 * written, since only that keeps a word together whose letters run around a seal, down the page or far apart; and from
 * each line to all in which its text may go on, also within a word, and on the next page.
 */
export class PageSearch {
  #before: readonly Line[] = [];

  read(page: PdfPage, pageIndex: number): (search: WordSearch) => ShownWord[] {
    const { text, lines, boxesOf, characters, toBoundingBox } = pageText(page);
    const letters = writtenLetters(characters);
    const written = letters.map((letter) => letter?.text ?? ' ').join('');
    const letterAt = letters.flatMap((letter) => Array<Character | undefined>(letter?.text.length ?? 1).fill(letter));
    const inPage = (boundingBox: BoundingBox): Place => ({ pageIndex, boundingBox });
    const placesOf = (from: number, to: number): Place[] => boxesOf(from, to).map(inPage);
    const own = lines.map((line) => ({
      ...line,
      ...line.asRead,
      placesOf: (from: number, to: number) => placesOf(line.from + from, line.from + to),
    }));
    const joined = [...pageJoints(this.#before, own), ...linesInTurn(own)];
    this.#before = own;
    return (search) => {
      const read = search(text).map(({ from, to }) => ({ text: text.slice(from, to), places: placesOf(from, to) }));
      const found = [...read];
      const others = search(written).map(({ from, to }): ShownWord => ({
        text: written.slice(from, to),
        places: letterAt
          .slice(from, to)
          .flatMap((letter) => (letter ? [inPage(toBoundingBox(isDrawn(letter) ? letter.ink : letter.box))] : [])),
      }));
      const parted = overJoints(joined, search).sort((a, b) => Number(a.isOpen) - Number(b.isOpen));
      for (const word of [...others, ...parted]) {
        const isKnown = (place: Place): boolean =>
          found.some(({ places }) => places.some((other) => holds(other, place)));
        if (word.isOpen ? !word.places.some(isKnown) : !word.places.every(isKnown)) found.push(word);
      }
      return found;
    };
  }
}

/** What stands on both pages is their head or foot: between these, any of the last lines may go on in the next. */
function pageJoints(before: readonly Line[], after: readonly Line[]): Line[][] {
  const plain = ({ text }: Line): string => text.replace(/\d+/g, '0');
  const first = new Set(before.map(plain));
  const second = new Set(after.map(plain));
  const ends = before.filter((line) => !second.has(plain(line))).slice(-MOST_ENDS);
  const begins = after.filter((line) => !first.has(plain(line))).slice(0, MOST_ENDS);
  return ends.flatMap((line) => begins.map((next) => [line, next]));
}

/** Recognised letters of a line are all of one height: a large initial seems to be a word like others. */
const withInitial = (text: string): string => text.replace(/^(\P{L}*\p{Lu}) (?=\p{Ll})/u, `$1${JOINT}`);

function overJoints(joined: readonly (readonly Line[])[], search: WordSearch): ShownWord[] {
  let length = 0;
  const parts = joined.flatMap((lines) =>
    lines.map((line, index) => {
      const start = length;
      const text = withInitial(line.text) + (index < lines.length - 1 ? JOINT : APART);
      length += text.length;
      return { line, start, text };
    }),
  );
  const text = parts.map((part) => part.text).join('');
  return search(text).flatMap(({ from, to }) => {
    const hit = text.slice(from, to);
    const open = PARTED.test(hit) ? openSides(text, from, to) : 0;
    // “the” and “article” only seem to hold “heart”.
    if (!hit.includes(JOINT) || hit.replace(/\P{L}/gu, '').length < DISTINCT * open) return [];
    const first = parts.findLastIndex(({ start }) => start <= from);
    const last = parts.findLastIndex(({ start }) => start < to);
    const places = parts
      .slice(first, last + 1)
      .flatMap(({ line, start }) => line.placesOf(Math.max(0, from - start), Math.min(line.text.length, to - start)));
    return [{ text: hit.replaceAll(JOINT, ' '), places, isOpen: open > 0 }];
  });
}

/** On how many sides other letters touch it; a single one may be an ending. */
function openSides(text: string, from: number, to: number): number {
  const before = text.slice(Math.max(0, from - 1), from);
  const after = text.slice(to, to + 2);
  return [/\p{L}/u.test(before), /\p{L}{2}/u.test(after)].filter(Boolean).length;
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

const holds = (outer: Place, inner: Place): boolean => {
  const [left, top, width, height] = outer.boundingBox;
  const [x, y, across, down] = inner.boundingBox;
  const middleX = x + across / 2;
  const middleY = y + down / 2;
  const isInside = middleX > left && middleX < left + width && middleY > top && middleY < top + height;
  return isInside && outer.pageIndex === inner.pageIndex;
};
