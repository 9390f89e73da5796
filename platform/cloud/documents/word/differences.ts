import type { Picture } from '../pdfium';
import { near } from '../reading/area';
import type { Area } from '../reading/area';
import type { Word } from '../reading/lines';

/** What a person sees of a page. */
export interface Look {
  words: readonly Word[];
  /** In gray, with a dot for each point. */
  picture: Picture;
}

/** In points: nobody sees that something has moved by less, since the blanks of a line may be wider or narrower. */
const [ASIDE, DOWN] = [15, 6];
/** A word that begins and ends where another did is the same. */
const SAME = 2;
/** How much lighter or darker a place is that looks different, and that as a share of what is drawn around it. */
const [LEAST_CHANGE, LEAST_SHARE] = [10, 0.75];

const WHITE = 0xff;

/** The words that stand elsewhere in a print of their page, or nowhere. */
export const movedWords = (words: readonly Word[], printed: readonly Word[], down = DOWN): Word[] =>
  words.filter(
    (word) =>
      // What fills a line is as good with more dots or fewer.
      /[\p{L}\p{N}]/u.test(word.text) &&
      !printed.some(
        (other) =>
          near(other.base ?? other.y1, word.base ?? word.y1, down) &&
          other.x0 < word.x1 &&
          other.x1 > word.x0 &&
          (isSame(word, other) || (near(other.x0, word.x0, SAME) && near(other.x1, word.x1, SAME))),
      ),
  );

/** Whether a print shows one of these words less often than its page: it lies behind something else. */
export function isLost(moved: readonly Word[], words: readonly Word[], printed: readonly Word[]): boolean {
  const [own = '', others = ''] = [words, printed].map((all) => all.map(({ text }) => text).join(''));
  return moved.some(({ text }) => others.split(text).length < own.split(text).length);
}

/** Programs part some words differently, and write some in another order. */
const isSame = (word: Word, other: Word): boolean =>
  (other.text.includes(word.text) || word.text.includes(other.text)) &&
  (near(other.x0, word.x0, ASIDE) || near(other.x1, word.x1, ASIDE));

/** The dots that show something in one picture of which the other shows nothing around there; letters may look different. */
export function otherDots(page: Picture, print: Picture): Area[] {
  const [own, others] = [reachOf(page), reachOf(print)];
  const found: Area[] = [];
  for (let y = 0; y < Math.min(page.height, print.height); y += 1)
    for (let x = 0; x < Math.min(page.width, print.width); x += 1)
      if (isOther(own, others, x, y) || isOther(others, own, x, y)) found.push({ x0: x, y0: y, x1: x + 1, y1: y + 1 });
  return found;
}

interface Reach extends Picture {
  /** Of all dots around each of them, in rows that are longer by what lies around the last one. */
  darkest: Uint8Array;
  lightest: Uint8Array;
}

function isOther(a: Reach, b: Reach, x: number, y: number): boolean {
  const value = a.data[y * a.stride + x] ?? 0;
  const at = y * (a.width + 2 * DOWN) + x;
  const there = y * (b.width + 2 * DOWN) + x;
  const change = Math.max((b.darkest[there] ?? 0) - value, value - (b.lightest[there] ?? 0));
  return change > LEAST_CHANGE + LEAST_SHARE * ((a.lightest[at] ?? 0) - (a.darkest[at] ?? 0));
}

const reachOf = (picture: Picture): Reach => ({
  ...picture,
  darkest: leastAround(picture, (value) => value),
  lightest: leastAround(picture, (value) => WHITE - value).map((value) => WHITE - value),
});

/** The least value around each dot; a look at each of them for each dot would take as long as all else. */
function leastAround({ data, width, height, stride }: Picture, valueOf: (value: number) => number): Uint8Array {
  const row = width + 2 * DOWN;
  const least = new Uint8Array(row * (height + 2 * DOWN)).fill(WHITE);
  for (let y = 0; y < height; y += 1)
    for (let x = 0; x < width; x += 1) least[(y + DOWN) * row + x + DOWN] = valueOf(data[y * stride + x] ?? WHITE);
  for (const step of [1, row])
    for (let known = 1; known <= 2 * DOWN;) {
      const next = Math.min(known, 2 * DOWN + 1 - known);
      for (let at = 0; at + next * step < least.length; at += 1)
        least[at] = Math.min(least[at] ?? WHITE, least[at + next * step] ?? WHITE);
      known += next;
    }
  return least;
}
