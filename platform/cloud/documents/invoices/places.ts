import { heightOf, overlapAcross, widthOf } from '../reading/area';
import { CODES, DATES } from './labels';
import type { Row, Text } from './rows';

/** A piece of a line, with what stands around it. */
export interface Place extends Text {
  row: Row;
}

interface LabelledText {
  text: string;
  /** It stands below its label, and not behind it or to its right. */
  isBelow: boolean;
}

const MAX_GAP = 2.5;
/** How many places before and behind a label, line by line, may belong to it. */
const NEIGHBOURS = 40;
const NAMES = [...Object.values(CODES), ...Object.values(DATES)].flat();

export const placesOf = (rows: readonly Row[]): Place[] =>
  rows.flatMap((row) => row.parts.map((part) => ({ ...part, row })));

/** The texts that these labels belong to, the most telling first. */
export function labelled(places: readonly Place[], labels: readonly RegExp[]): LabelledText[] {
  return labels.flatMap((label) =>
    places.flatMap((place, index) => {
      const match = label.exec(place.plain);
      if (!match) return [];
      const behind = place.text.slice(match.index + match[0].length);
      const near = places.slice(Math.max(0, index - NEIGHBOURS), index + NEIGHBOURS);
      const under = below(withinPlace(place, match.index, match[0].length), near);
      return [
        ...[behind, ...besides(place, near, behind)].map((text) => ({ text, isBelow: false })),
        ...(under ? [{ text: under.text, isBelow: true }] : []),
      ];
    }),
  );
}

/** What stands to the right, as far as nothing else is named there. */
function besides(place: Place, near: readonly Place[], behind: string): string[] {
  const others = near.filter((other) => other.row === place.row && other.x0 >= place.x1);
  const end = others.findIndex(({ plain }) => NAMES.some((label) => label.exec(plain)?.index === 0));
  const texts = others.slice(0, end < 0 ? undefined : end).map(({ text }) => text);
  return texts.map((_, index) => [behind, ...texts.slice(0, index + 1)].join('  '));
}

/** Where these letters of a place stand: two heads of columns may be close together. */
function withinPlace(place: Place, from: number, length: number): Place {
  const letter = widthOf(place) / place.text.length;
  return { ...place, x0: place.x0 + from * letter, x1: place.x0 + (from + length) * letter };
}

const below = (place: Place, near: readonly Place[]): Place | undefined =>
  near.find(
    (other) =>
      other.row.page === place.row.page &&
      other.y0 > place.y0 + heightOf(place) / 2 &&
      other.y0 - place.y1 < MAX_GAP * heightOf(place) &&
      overlapAcross(other, place) > 0,
  );

/** What can first be read of them. */
export function firstOf<T, R>(items: readonly T[], read: (item: T) => R | undefined): R | undefined {
  for (const item of items) {
    const result = read(item);
    if (result !== undefined) return result;
  }
  return undefined;
}
