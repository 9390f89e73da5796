import type { Character } from '../pdfium';
import { heightOf, overlapDown, widthOf } from './area';
import type { Area } from './area';

/** Fewer single characters may also be the numbers of rows. */
const FEWEST = 4;
/** Between two letters, in heights of them. */
const [MIN_GAP, MAX_GAP] = [0.1, 3];
/** By how much equal distances may differ. */
const TOLERANCE = 0.15;
/** Up to this many usual distances, a gap is a box that was left empty. */
const MAX_BOXES = 3.5;
const SIGN = /[\p{L}\p{N}]/u;

/** What stands between a letter and the one before it. */
export type Joints = ReadonlyMap<number, '' | ' '>;

/**
 * Finds words whose letters stand one by one in the boxes of a form, or far apart: their distances are equal. Answers,
 * by their numbers in the list, the letters that go on such a word; `places` are theirs as their lines run.
 */
export function spacedLetters(letters: readonly Character[], places: readonly (Area | undefined)[]): Joints {
  const joints = new Map<number, '' | ' '>();
  let row: { place: number; area: Area }[] = [];
  const endRow = (): void => {
    if (row.length >= FEWEST) joinEven(row, joints);
    row = [];
  };
  let last: Area | undefined;
  letters.forEach(({ text }, place) => {
    const area = places[place];
    if (!area) return;
    const gap = last ? (area.x0 - last.x1) / heightOf(last) : Infinity;
    // The library sees blanks in narrower gaps as well, and so within words.
    const least = places[place - 1] ? MIN_GAP : -MIN_GAP;
    const isInLine = last && gap < MAX_GAP && overlapDown(area, last) > 0.6 * heightOf(last);
    const isTouching = isInLine && gap < least && gap > -1;
    // Both belong to a usual word.
    if (isTouching && row.at(-1)?.area === last) row.pop();
    // “2 l + 1 l” and “A B C Ltd” have blanks of their own.
    const isTyped = !places[place - 1] && letters[place - 1]?.invented === false;
    if (!isInLine || gap < least || isTyped) endRow();
    if (!isTouching && SIGN.test(text)) row.push({ place, area });
    last = area;
  });
  endRow();
  return joints;
}

function joinEven(row: readonly { place: number; area: Area }[], joints: Map<number, '' | ' '>): void {
  const pairs = row.slice(1).map(({ place, area }, index) => ({ place, area, last: row[index]?.area ?? area }));
  // In boxes the middles of letters are equally far apart, in spaced words their sides are.
  const ways = [
    pairs.map(({ area, last }) => middleOf(area) - middleOf(last)),
    pairs.map(({ area, last }) => area.x0 - last.x1),
  ];
  const found = ways.map((distances) => {
    const usual = distances.toSorted((a, b) => a - b)[Math.floor(distances.length / 3)] ?? 0;
    const isUsual = (distance: number): boolean => Math.abs(distance - usual) <= TOLERANCE * usual + 0.3;
    return { distances, usual, isUsual, count: distances.filter(isUsual).length };
  });
  const { distances, usual, isUsual, count } = found.reduce((best, way) => (way.count > best.count ? way : best));
  if (count < Math.max(FEWEST - 1, 0.6 * distances.length)) return;
  pairs.forEach(({ place }, index) => {
    const distance = distances[index] ?? 0;
    if (isUsual(distance)) joints.set(place, '');
    else if (distance < usual * MAX_BOXES) joints.set(place, ' ');
  });
}

const middleOf = (area: Area): number => area.x0 + widthOf(area) / 2;
