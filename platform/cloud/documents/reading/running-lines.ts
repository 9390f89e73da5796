import { around, heightOf, near, overlapAcross } from './area';
import { joinWords, linesOf } from './lines';
import type { Line, Word } from './lines';
import type { PageContent } from './page-content';
import type { Rule } from './shapes';
import { SMALL, sizeOf } from './text-lines';
import { LINES } from './tolerances';

/** How much of a page's height its head and its foot take at most. */
const EDGE = 0.12;
/** In points: by how much a line may stand higher or lower than on other pages. */
const SHIFT = 4;
/** How far a drawn line stands from them at most, in heights of a line. */
const NEAR = 1.5;
/** Beside each other at a page's head: more are the heads of a list, which stand on each of its pages. */
const MOST_PARTS = 3;
/** Between the lines of a text, in heights of one. */
const CLOSE = 0.3;
const PAGE_NUMBER = /^\W{0,2}(?:\d{1,3}|[ivxl]{1,6})\W{0,2}$/;
/** The share of pages that must have a line. */
const SHARE = 0.35;

/** Stand for the page's number and for that of the last one; no text has these signs. */
export const [PAGE, LAST_PAGE] = ['\u{1FFFE}', '\u{1FFFF}'];

export interface RunningLine extends Line {
  /** Its words with these signs in the place of such numbers. */
  counted: Word[];
}

export interface RunningLines {
  head: RunningLine[];
  foot: RunningLine[];
  /** What is drawn between them, and between them and the text. */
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
  /** Lines of other pages that have one of these are the same. */
  keys: string[];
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
    const keys = new Set(lines.flatMap(({ readings }) => readings.flatMap((reading) => reading.keys)));
    for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  const countOf = ({ keys }: Reading): number => Math.max(...keys.map((key) => counts.get(key) ?? 0));
  const enough = Math.max(2, pages.length * SHARE);
  return found.map((lines, page) => {
    const returning = lines.flatMap(({ line, readings }) => {
      const [best] = readings.toSorted((a, b) => countOf(b) - countOf(a));
      if (!best || countOf(best) < enough) return [];
      const isNumbered = best.number !== undefined && (counts.get(best.keys[0] ?? '') ?? 0) >= enough;
      return [{ ...line, ...best, isNumbered }];
    });
    const running = withoutTexts(returning, pages[page]?.words ?? []);
    const [head, foot] = [running.filter(({ isHead }) => isHead), running.filter(({ isHead }) => !isHead)];
    return {
      ...{ head, foot, rules: [head, foot].flatMap((own) => rulesBeside(own, pages[page])) },
      number: running.find(({ number }) => number !== undefined)?.number,
    };
  });
}

const wordsBeside = (lines: readonly Line[], words: readonly Word[]): Word[] =>
  words.filter((word) => !lines.some((line) => line.words.includes(word)));

/**
 * Without those that go on towards the middle of the page, in lines that don't return: they belong to its text, unless they say
 * the same on other pages but for the number.
 */
function withoutTexts<T extends EdgeLine & Reading & { isNumbered: boolean }>(
  lines: readonly T[],
  words: readonly Word[],
): T[] {
  const others = wordsBeside(lines, words);
  const isText = (line: T): boolean =>
    others.some((word) => {
      const white = line.isHead ? word.y0 - line.y1 : line.y0 - word.y1;
      const isNext = Math.abs(white) < CLOSE * heightOf(line) && overlapAcross(word, line) > 0;
      return isNext && near(word.size, sizeOf(line.words), 0.1);
    });
  const left = lines.filter((line) => line.isNumbered || !isText(line));
  return left.length === lines.length ? left : withoutTexts(left, words);
}

function rulesBeside(lines: readonly Line[], page: PageContent | undefined): Rule[] {
  const { y0, y1 } = around(lines);
  const room = NEAR * Math.max(...lines.map(heightOf));
  // A line above notes belongs to them.
  const others = wordsBeside(lines, page?.words ?? []);
  const isBeside = (at: number): boolean =>
    !others.some((word) => (word.y0 > at - 1 && word.y1 < y0 + 1) || (word.y0 > y1 - 1 && word.y1 < at + 1));
  return (page?.across ?? []).filter(
    ({ from, to, at }) => to - from > LINES.shortest && at > y0 - room && at < y1 + room && isBeside(at),
  );
}

const edgeLines = ({ words, upright: { height } }: PageContent): EdgeLine[] =>
  linesOf(words.filter((word) => word.y1 < height * EDGE || word.y0 > height * (1 - EDGE)))
    .map((line) => ({ ...line, text: joinWords(line.words), isHead: line.y1 < height / 2 }))
    .filter(({ isHead, parts }) => !isHead || parts.length <= MOST_PARTS);

/** Digits in the text of a line. */
interface Digits {
  value: number;
  at: number;
  end: number;
}

/** The number of the page is what counts up from page to page, whatever else counts or looks like it. */
function readingsOf(line: EdgeLine, page: number, pageCount: number): Reading[] {
  const { text, y1, isHead, words } = line;
  const place = `${isHead} ${Math.round(y1 / SHIFT)}`;
  const digits = Array.from(text.matchAll(/\d{1,4}/g), ({ 0: found, index }): Digits => ({
    value: Number(found),
    at: index,
    end: index + found.length,
  }));
  const numbered = digits.map((number): Reading => {
    const { value, at, end } = number;
    const rest = (text.slice(0, at) + text.slice(end)).trim();
    // The first page often shows none.
    const start = value === page + 1 ? '' : ` from ${value - page}`;
    // At its side may stand what the chapter is called, but the small number of a note counts up as well.
    const side = at === 0 ? words[0] : end === text.length ? words.at(-1) : undefined;
    // The end of an amount or a date counts up by chance.
    const isAtSide = !!side && /^\D*\d{1,4}\D*$/.test(side.text) && side.size > SMALL * sizeOf(words);
    const last = digits.find((other) => other.value === pageCount && other.at >= end);
    return {
      keys: [`${place} ${rest}${start}`, ...(isAtSide ? [`${place} number from ${value - page}`] : [])],
      counted: withSigns(words, number, last),
      number: value,
    };
  });
  // In the parts of a document, pages may be counted anew.
  return [...numbered, { keys: [`${place} ${PAGE_NUMBER.test(text) ? 'number' : text}`], counted: words }];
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
