import { mostFrequent } from '../usual-values';
import { joinWords, linesOf } from './lines';
import type { Line } from './lines';
import type { PageContent } from './page-content';

/** How much of a page's height its head and its foot take at most. */
const EDGE = 0.12;
const FEW_PAGES = 2;
const PAGE_NUMBER = /^\W{0,2}(?:\d{1,3}|[ivxl]{1,6})\W{0,2}$/;
/** The share of pages that must have a line; left and right pages may have different ones. */
const SHARE = 0.35;

export interface RunningLines {
  head: Line[];
  foot: Line[];
}

/**
 * The lines at the head and the foot of the pages that belong to the document, not to its text: they return on many pages,
 * or stand on each of them with its number.
 */
export function runningLines(pages: readonly PageContent[]): RunningLines[] {
  const edges = pages.map((page) => edgeLines(page));
  const first = firstNumber(edges);
  const counts = new Map<string, number>();
  edges.forEach(({ head, foot }, page) => {
    for (const key of new Set([...head, ...foot].flatMap((line) => keysOf(line, first + page)))) {
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
  });
  const enough = Math.max(FEW_PAGES, pages.length * SHARE);
  return edges.map(({ head, foot }, page) => {
    const returns = (line: Line): boolean => keysOf(line, first + page).some((key) => (counts.get(key) ?? 0) >= enough);
    return { head: head.filter(returns), foot: foot.filter(returns) };
  });
}

function edgeLines({ words, upright: { height } }: PageContent): RunningLines {
  return {
    head: linesOf(words.filter((word) => word.y1 < height * EDGE)),
    foot: linesOf(words.filter((word) => word.y0 > height * (1 - EDGE))),
  };
}

/** The number that the first page has or would have, by what most pages show; other numbers may count as well. */
export function firstNumber(edges: readonly RunningLines[]): number {
  const counts = new Map<number, number>();
  edges.forEach(({ head, foot }, page) => {
    const numbers = [...head, ...foot].flatMap((line) => joinWords(line.words).match(/\d{1,4}/g) ?? []);
    for (const first of new Set(numbers.map((digits) => Number(digits) - page))) {
      counts.set(first, (counts.get(first) ?? 0) + 1);
    }
  });
  const first = mostFrequent(counts) ?? 1;
  return (counts.get(first) ?? 0) > 1 && first >= 0 ? first : 1;
}

/** What a line may have in common with others: its text but for the page's number, or that number at its end. */
function keysOf(line: Line, number: number): string[] {
  const place = Math.round(line.y1 / 4);
  const isAtEnd = [line.words[0], line.words.at(-1)].some((word) => word?.text === String(number));
  const text = joinWords(line.words);
  return [
    `${place} ${withoutNumber(text, number)}`,
    ...(isAtEnd ? [`${place}`] : []),
    // In the parts of a document, pages may be counted anew.
    ...(PAGE_NUMBER.test(text) ? [`${place} number`] : []),
  ];
}

/** The text with a sign in the place of this number. */
export const withoutNumber = (text: string, number: number): string =>
  text.replace(new RegExp(`(?<!\\d)${number}(?!\\d)`), '#');
