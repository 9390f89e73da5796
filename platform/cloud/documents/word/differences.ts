import type { Picture } from '../pdfium';
import { near, overlapAcross } from '../area';
import type { Area } from '../area';
import type { Word } from '../reading/lines';

/** What a person sees of a page. */
export interface Look {
  words: readonly SeenWord[];
  /** In gray, with a dot for each point. */
  picture: Picture;
}

interface SeenWord extends Word {
  /** Whether it lies over another one, or stands a little higher or lower than the word beside it. */
  isTorn?: boolean;
}

/** A word may stand further aside than down, by so many times: the blanks of its line may be wider or narrower. */
const ASIDE = 5;
/** In points: a word that begins and ends where another did is the same. */
const SAME = 2;
/** In letter sizes: the white between two words of a line, and by how much some lie over each other. */
const BESIDE = 0.5;
const OVER = 0.2;
/** The same for how uneven the words of a line are: less is none, and more are two lines. */
const LEAST_UNEVEN = 0.15;
const MOST_UNEVEN = 0.6;
/** How much lighter or darker a place is that looks different, and that as a share of what is drawn around it. */
const LEAST_CHANGE = 10;
const LEAST_SHARE = 0.75;

const WHITE = 0xff;

/**
 * The words that a print shows nowhere, or further away than `reach`, or torn where their page doesn't. What fills a line is as
 * good with more dots or fewer.
 */
export function movedWords(words: readonly Word[], printed: readonly SeenWord[], reach: number): Word[] {
  return seenWords(words).filter(
    (word) =>
      /[\p{L}\p{N}]/u.test(word.text) &&
      !printed.some(
        (other) =>
          near(baseOf(other), baseOf(word), reach) &&
          isSame(word, other, ASIDE * reach) &&
          (word.isTorn || !other.isTorn),
      ),
  );
}

/** The words that prints show nowhere, or only torn, whatever line they stand in there. */
export function lostWords(words: readonly Word[], printed: readonly SeenWord[]): Word[] {
  const [all, whole] = [printed, printed.filter(({ isTorn }) => !isTorn)].map((shown) => shown.map(lettersIn).join(''));
  return seenWords(words).filter((word) => !(word.isTorn ? all : whole)?.includes(lettersIn(word)));
}

const lettersIn = ({ text }: Word): string => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');

/** Programs part some words differently, write some in another order, and small capitals as large letters. */
function isSame(word: Word, other: Word, aside: number): boolean {
  const [text = '', printed = ''] = [word, other].map((one) => one.text.toLowerCase());
  if (text === printed) return near(other.x0, word.x0, aside) || near(other.x1, word.x1, aside);
  return (
    (near(other.x0, word.x0, SAME) && near(other.x1, word.x1, SAME)) ||
    ((printed.includes(text) || text.includes(printed)) && overlapAcross(other, word) > 0)
  );
}

export function seenWords(words: readonly Word[]): SeenWord[] {
  const torn = new Set<Word>();
  const sorted = words.toSorted((a, b) => baseOf(a) - baseOf(b));
  sorted.forEach((word, index) => {
    for (let at = index + 1; at < sorted.length; at += 1) {
      const other = sorted[at] as Word;
      const down = (baseOf(other) - baseOf(word)) / word.size;
      if (down > MOST_UNEVEN) break;
      const across = overlapAcross(word, other) / word.size;
      const isUneven = across > -BESIDE && down > LEAST_UNEVEN && near(word.size, other.size, 0.5);
      // Some programs write a text twice, for a bolder look.
      if (isUneven || (across > OVER && word.text !== other.text)) torn.add(word).add(other);
    }
  });
  return words.map((word) => (torn.has(word) ? { ...word, isTorn: true } : word));
}

const baseOf = ({ base, y1 }: Word): number => base ?? y1;

/** The dots that show something in one picture of which the other shows nothing around there; letters may look different. */
export function otherDots(page: Picture, print: Picture, reach: number): Area[] {
  const own = reachOf(page, reach);
  const others = reachOf(print, reach);
  const found: Area[] = [];
  for (let y = 0; y < Math.min(page.height, print.height); y += 1)
    for (let x = 0; x < Math.min(page.width, print.width); x += 1)
      if (isOther(own, others, x, y) || isOther(others, own, x, y)) found.push({ x0: x, y0: y, x1: x + 1, y1: y + 1 });
  return found;
}

interface Reach extends Picture {
  reach: number;
  /** Of all dots around each of them, in rows that are longer by what lies around the last one. */
  darkest: Uint8Array;
  lightest: Uint8Array;
}

function isOther(a: Reach, b: Reach, x: number, y: number): boolean {
  const value = a.data[y * a.stride + x] ?? 0;
  const at = y * (a.width + 2 * a.reach) + x;
  const there = y * (b.width + 2 * b.reach) + x;
  const change = Math.max((b.darkest[there] ?? 0) - value, value - (b.lightest[there] ?? 0));
  return change > LEAST_CHANGE + LEAST_SHARE * ((a.lightest[at] ?? 0) - (a.darkest[at] ?? 0));
}

const reachOf = (picture: Picture, reach: number): Reach => ({
  ...picture,
  reach,
  darkest: leastAround(picture, reach, (value) => value),
  lightest: leastAround(picture, reach, (value) => WHITE - value).map((value) => WHITE - value),
});

/** The least value around each dot; a look at each of them for each dot would take as long as all else. */
function leastAround(
  { data, width, height, stride }: Picture,
  reach: number,
  valueOf: (value: number) => number,
): Uint8Array {
  const row = width + 2 * reach;
  const least = new Uint8Array(row * (height + 2 * reach)).fill(WHITE);
  for (let y = 0; y < height; y += 1)
    for (let x = 0; x < width; x += 1) least[(y + reach) * row + x + reach] = valueOf(data[y * stride + x] ?? WHITE);
  for (const step of [1, row])
    for (let known = 1; known <= 2 * reach;) {
      const next = Math.min(known, 2 * reach + 1 - known);
      for (let at = 0; at + next * step < least.length; at += 1)
        least[at] = Math.min(least[at] ?? WHITE, least[at + next * step] ?? WHITE);
      known += next;
    }
  return least;
}
