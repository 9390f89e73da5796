import type { BoundingBox } from '../reading/upright';

export interface Place {
  pageIndex: number;
  boundingBox: BoundingBox;
}

/** Points above the first page, where no page reaches. */
const BEYOND_PAGES = -1_000_000;
/** UTF-16 units that fit into a number without loss. */
const UNITS = 3;
/** Each place also says how many follow it. */
const PART = 3 * UNITS;

/**
 * A search hands Redact nothing but places. So its words are spelled out as places too, beyond all pages: whatever
 * happens to the document in between, Redact knows what may be left nowhere in it.
 */
export function spelled(word: string): Place[] {
  const parts = word.match(new RegExp(`[^]{1,${PART}}`, 'g')) ?? [];
  return parts.map((part, index) => {
    const [x, width, height] = [0, 1, 2].map((at) => numberOf(part.slice(at * UNITS, (at + 1) * UNITS)));
    const following = parts.length - 1 - index;
    return { pageIndex: 0, boundingBox: [x ?? 0, BEYOND_PAGES - following, width ?? 0, height ?? 0] };
  });
}

export const isSpelled = ({ boundingBox }: Place): boolean => boundingBox[1] <= BEYOND_PAGES;

export function readSpelled(places: readonly Place[]): string[] {
  const words: string[] = [];
  let word = '';
  for (const { boundingBox } of places.filter(isSpelled)) {
    const [x, y, width, height] = boundingBox;
    word += [x, width, height].map(textOf).join('');
    if (y < BEYOND_PAGES) continue;
    words.push(word);
    word = '';
  }
  return [...new Set(words)];
}

const numberOf = (text: string): number =>
  text.split('').reduce((value, _, at) => value * 0x10000 + text.charCodeAt(at), 0);

const textOf = (value: number): string =>
  value < 1 ? '' : textOf(Math.floor(value / 0x10000)) + String.fromCharCode(value % 0x10000);
