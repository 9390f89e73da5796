import type { Character } from '../../pdfium';
import { heightOf, near, overlapDown, runsOf, widthOf } from '../../area';
import type { Area } from '../../area';

/** Fewer single characters may also be the numbers of rows. */
const FEWEST = 4;
/** Between two letters, in heights of them. */
const MIN_GAP = 0.1;
const MAX_GAP = 3;
/** By how much equal distances may differ. */
const TOLERANCE = 0.15;
const SIGN = /[\p{L}\p{N}]/u;

interface Letter {
  /** Its number in the list. */
  place: number;
  area: Area;
}

/**
 * Finds words whose letters stand one by one in the boxes of a form, or far apart: their distances are equal. Answers,
 * by their numbers in the list, the letters that go on such a word; `places` are theirs as their lines run.
 */
export function spacedLetters(letters: readonly Character[], places: readonly (Area | undefined)[]): Set<number> {
  const drawn = places.flatMap((area, place): Letter[] => (area ? [{ place, area }] : []));
  const isInLine = ({ area }: Letter, { area: last }: Letter): boolean =>
    area.x0 - last.x1 < MAX_GAP * heightOf(last) && overlapDown(area, last) > 0.6 * heightOf(last);
  const words = runsOf(drawn, (letter, last) => {
    // The library sees blanks in narrower gaps as well, and so within words.
    const least = places[letter.place - 1] ? MIN_GAP : -MIN_GAP;
    return isInLine(letter, last) && letter.area.x0 - last.area.x1 < least * heightOf(last.area);
  });
  const isSingle = ([letter, ...others]: readonly Letter[]): boolean =>
    others.length === 0 && SIGN.test(letters[letter?.place ?? 0]?.text ?? '');
  const rows = runsOf(words, (word, last) => {
    const [[letter], [before]] = [word, last] as [[Letter], [Letter]];
    // “2 l + 1 l” and “A B C Ltd” have blanks of their own.
    const isTyped = !places[letter.place - 1] && letters[letter.place - 1]?.invented === false;
    return isSingle(word) && isSingle(last) && !isTyped && isInLine(letter, before);
  });
  return new Set(rows.filter(({ length }) => length >= FEWEST).flatMap((row) => evenIn(row.flat())));
}

/** Those that stand as far from the letter before as most do. */
function evenIn(row: readonly Letter[]): number[] {
  const pairs = row.slice(1).map(({ place, area }, index) => ({ place, area, last: row[index]?.area ?? area }));
  // In boxes the middles of letters are equally far apart, in spaced words their sides are.
  const ways = [
    pairs.map(({ area, last }) => middleOf(area) - middleOf(last)),
    pairs.map(({ area, last }) => area.x0 - last.x1),
  ];
  const found = ways.map((distances) => {
    const usual = distances.toSorted((a, b) => a - b)[Math.floor(distances.length / 3)] ?? 0;
    return pairs.filter((_, index) => near(distances[index] ?? 0, usual, TOLERANCE * usual + 0.3));
  });
  const even = found.reduce((best, way) => (way.length > best.length ? way : best));
  return even.length < Math.max(FEWEST - 1, 0.6 * pairs.length) ? [] : even.map(({ place }) => place);
}

const middleOf = (area: Area): number => area.x0 + widthOf(area) / 2;
