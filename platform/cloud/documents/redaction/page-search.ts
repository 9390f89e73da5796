import { isDrawn } from '../pdfium';
import type { Character, PdfPage } from '../pdfium';
import { nearestAbove, pageText } from '../reading/search/page-text';
import type { BoundingBox } from '../reading/upright';
import { WITHOUT_BLANKS } from '../folded-text';
import type { WordSearch } from '../reading/search/word-search';
import type { Place } from './spelled-words';

/** In radians: how two letters stand to each other that follow a curve. */
const [LEAST_BEND, MOST_BEND] = [0.02, 1];

/** No phrase goes on over so many signs. */
const APART = '\n||||\n';
/** Of a page's own lines, how many may end what goes on behind it, since notes may stand below that. */
const MOST_ENDS = 4;

export interface ShownWord {
  text: string;
  places: Place[];
}

interface Line {
  text: string;
  placesOf(from: number, to: number): Place[];
}

/**
 * Searches what pages show, one after the other, in three ways: line by line; in the order in which the letters were
 * written, since only that keeps a word together whose letters run around a seal, down the page or far apart; and where
 * a phrase may go on that another column stands beside, or that begins on the page before.
 */
export class PageSearch {
  #before: readonly Line[] = [];

  read(page: PdfPage, pageIndex: number): (search: WordSearch) => ShownWord[] {
    const { text, lines, boxesOf, characters, toBoundingBox } = pageText(page);
    const letters = writtenLetters(characters);
    const written = letters.map((letter) => letter?.text ?? ' ').join('');
    const letterAt = letters.flatMap((letter) => Array<Character | undefined>(letter?.text.length ?? 1).fill(letter));
    const inPage = (boundingBox: BoundingBox): Place => ({ pageIndex, boundingBox });
    const whole: Line = { text, placesOf: (from, to) => boxesOf(from, to).map(inPage) };
    const own = lines.map((line): Line => ({
      text: line.text,
      placesOf: (from, to) => whole.placesOf(line.from + from, line.from + to),
    }));
    const below = lines.flatMap((line, at) => {
      const above = own[lines.indexOf(nearestAbove(line, lines, 1) ?? line)];
      return above && above !== own[at] && above !== own[at - 1] ? [[above, own[at] ?? above] as const] : [];
    });
    const joints = [...pageJoints(this.#before, own), ...below];
    this.#before = own;
    return (search) => {
      const read = search(text).map(({ from, to }) => ({
        text: text.slice(from, to),
        places: whole.placesOf(from, to),
      }));
      const known = read.flatMap(({ places }) => places);
      const others = search(written).map(({ from, to }) => ({
        text: written.slice(from, to),
        places: letterAt
          .slice(from, to)
          .flatMap((letter) => (letter ? [inPage(toBoundingBox(isDrawn(letter) ? letter.ink : letter.box))] : [])),
      }));
      const isKnown = ({ places }: ShownWord): boolean =>
        places.every((place) => known.some((other) => holds(other, place)));
      return [...read, ...[...others, ...overJoints(joints, search)].filter((word) => !isKnown(word))];
    };
  }
}

type Joint = readonly [line: Line, next: Line];

/** What stands on both pages is their head or foot: between these, any of the last lines may go on in the next. */
function pageJoints(before: readonly Line[], after: readonly Line[]): Joint[] {
  const plain = ({ text }: Line): string => text.replace(/\d+/g, '0');
  const [first, second] = [new Set(before.map(plain)), new Set(after.map(plain))];
  const ends = before.filter((line) => !second.has(plain(line))).slice(-MOST_ENDS);
  const begins = after.filter((line) => !first.has(plain(line))).slice(0, MOST_ENDS);
  return ends.flatMap((line) => begins.map((next) => [line, next] as const));
}

function overJoints(joints: readonly Joint[], search: WordSearch): ShownWord[] {
  let end = 0;
  const starts = joints.map(([line, next]) => {
    const start = end;
    end += line.text.length + 1 + next.text.length + APART.length;
    return start;
  });
  return search(joints.map((joint) => joint.map(({ text }) => text).join('\n')).join(APART)).flatMap(({ from, to }) => {
    const at = starts.findLastIndex((start) => start <= from);
    const [[line, next] = [], start = 0] = [joints[at], starts[at]];
    if (!line || !next) return [];
    const [length, rest] = [line.text.length, to - start - line.text.length - 1];
    if (from - start >= length || rest <= 0) return [];
    const text = `${line.text.slice(from - start)} ${next.text.slice(0, rest)}`;
    return [{ text, places: [...line.placesOf(from - start, length), ...next.placesOf(0, rest)] }];
  });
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
  const [[left, top, width, height], [x, y, across, down]] = [outer.boundingBox, inner.boundingBox];
  const [middleX, middleY] = [x + across / 2, y + down / 2];
  const isInside = middleX > left && middleX < left + width && middleY > top && middleY < top + height;
  return isInside && outer.pageIndex === inner.pageIndex;
};
