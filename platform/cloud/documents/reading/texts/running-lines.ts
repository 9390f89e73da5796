import { around } from '../../area';
import { inRunningOrder } from '../letters/right-to-left';
import { joinWords, linesOf } from '../lines';
import type { Line, Word } from '../lines';
import type { PageContent } from '../pages/page-content';
import type { Rule } from '../pages/shapes';

/** How much of a page's height its head and its foot take at most. */
const EDGE = 0.12;
/** In points: by how much a line may stand higher or lower than on other pages. */
const SHIFT = 4;
/** Beside each other at a page's head: more are the heads of a list, which stand on each of its pages. */
const MOST_PARTS = 3;
/** Between the page's number and the count of pages; in Chinese, each of them has a sign behind it. */
const OF =
  /^[^\p{L}\d]*(?:[/(]|of|von|de|di|sur|van|av|af|od|z|ze|din|dari|trên|από|из|із|з|от|من|از|מתוך|[页頁]\P{L}*共)[^\p{L}\d]*$/iu;
const PAGE_NUMBER = /^\W{0,2}(?:\d{1,3}|[ivxl]{1,6})\W{0,2}$/;
/** In points: how close to a head or a foot the line is drawn that parts it from the text. */
const BESIDE = 12;
/** The share of pages that must have a line. */
const SHARE = 0.35;

/** Stand for the page's number and for that of the last one; no text has these signs. */
export const PAGE = '\u{1FFFE}';
export const LAST_PAGE = '\u{1FFFF}';

export interface RunningLine extends Line {
  /** Its words with these signs in the place of such numbers. */
  counted: Word[];
}

export interface RunningLines {
  head: RunningLine[];
  foot: RunningLine[];
  /** What is drawn beside them. */
  rules: Rule[];
  /** The page's own number, if it shows one. */
  number: number | undefined;
}

interface EdgeLine extends Line {
  text: string;
  isHead: boolean;
}

/** What a line says if one of its numbers is that of the page. */
interface Reading extends Pick<RunningLine, 'counted'> {
  /** Lines of other pages that have the same one are the same. */
  key: string;
  number?: number;
}

/**
 * The lines at the head and the foot of the pages that belong to the document, not to its text: they return on many pages,
 * or stand on each of them with its number.
 */
export function runningLines(pages: readonly PageContent[]): RunningLines[] {
  const found = pages.map((page, index) =>
    edgeLines(page).map((line) => ({ line, readings: readingsOf(line, index, pages.length) })),
  );
  const counts = new Map<string, number>();
  for (const lines of found) {
    const keys = new Set(lines.flatMap(({ readings }) => readings.map(({ key }) => key)));
    for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  const countOf = ({ key }: Reading): number => counts.get(key) ?? 0;
  const enough = Math.max(2, pages.length * SHARE);
  return found.map((lines, index) => {
    const running = lines.flatMap(({ line, readings }) => {
      const [best] = readings.toSorted((a, b) => countOf(b) - countOf(a));
      return best && countOf(best) >= enough ? [{ ...line, ...best }] : [];
    });
    const head = running.filter(({ isHead }) => isHead);
    const foot = running.filter(({ isHead }) => !isHead);
    const top = around(head).y1 + BESIDE;
    const bottom = around(foot).y0 - BESIDE;
    const rules = pages[index]?.across.filter(({ at }) => at < top || at > bottom) ?? [];
    return { head, foot, rules, number: running.find(({ number }) => number !== undefined)?.number };
  });
}

const edgeLines = ({ words, upright: { height } }: PageContent): EdgeLine[] =>
  linesOf(words.filter((word) => word.y1 < height * EDGE || word.y0 > height * (1 - EDGE)))
    .map((line) => ({ ...line, words: inRunningOrder(line.words), isHead: line.y1 < height / 2 }))
    .map((line) => ({ ...line, text: joinWords(line.words) }))
    .filter(({ isHead, parts }) => !isHead || parts.length <= MOST_PARTS);

/** Digits in the text of a line. */
interface Digits {
  /** None has a zero before it: “Form 002” stays what it is. */
  value: number;
  at: number;
  end: number;
}

/** The number of the page is what counts up from page to page, whatever else counts or looks like it. */
function readingsOf(line: EdgeLine, page: number, pageCount: number): Reading[] {
  const { text, y1, isHead, words } = line;
  const place = `${isHead} ${Math.round(y1 / SHIFT)}`;
  const digits = Array.from(text.matchAll(/(?<!\d)[1-9]\d{0,3}/g), ({ 0: found, index }): Digits => ({
    value: Number(found),
    at: index,
    end: index + found.length,
  }));
  const numbered = digits.map((number): Reading => {
    const { value, at, end } = number;
    const rest = (text.slice(0, at) + text.slice(end)).trim();
    // The first page often shows none.
    const start = value === page + 1 ? '' : ` from ${value - page}`;
    const last = digits.find((other) => other.value === pageCount && OF.test(text.slice(end, other.at)));
    return {
      key: `${place} ${rest}${start}`,
      counted: withSigns(words, number, last),
      number: value,
    };
  });
  // In the parts of a document, pages may be counted anew.
  return [...numbered, { key: `${place} ${PAGE_NUMBER.test(text) ? 'number' : text}`, counted: words }];
}

function withSigns(words: readonly Word[], number: Digits, last: Digits | undefined): Word[] {
  let end = 0;
  return words.map((word, index) => {
    const start = end + (index > 0 && !word.isJoined ? 1 : 0);
    end = start + word.text.length;
    const replaced = ({ at, end: to }: Digits, sign: string, within: string): string =>
      at >= start && to <= end ? within.slice(0, at - start) + sign + within.slice(to - start) : within;
    return { ...word, text: replaced(number, PAGE, last ? replaced(last, LAST_PAGE, word.text) : word.text) };
  });
}
