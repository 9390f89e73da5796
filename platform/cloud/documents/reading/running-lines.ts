import { joinWords, linesOf } from './lines';
import type { Line } from './lines';
import type { PageContent } from './page-content';

/** How much of a page's height its head and its foot take at most. */
const EDGE = 0.12;
const FEW_PAGES = 2;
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
  const counts = new Map<string, number>();
  edges.forEach(({ head, foot }, page) => {
    for (const key of new Set([...head, ...foot].flatMap((line) => keysOf(line, page)))) {
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
  });
  const enough = Math.max(FEW_PAGES, pages.length * SHARE);
  return edges.map(({ head, foot }, page) => {
    const returns = (line: Line): boolean => keysOf(line, page).some((key) => (counts.get(key) ?? 0) >= enough);
    return { head: head.filter(returns), foot: foot.filter(returns) };
  });
}

function edgeLines({ words, upright: { height } }: PageContent): RunningLines {
  return {
    head: linesOf(words.filter((word) => word.y1 < height * EDGE)),
    foot: linesOf(words.filter((word) => word.y0 > height * (1 - EDGE))),
  };
}

/** What a line may have in common with others: its text but for the page's number, or that number at its end. */
function keysOf(line: Line, page: number): string[] {
  const place = Math.round(line.y1 / 4);
  const text = joinWords(line.words);
  const ends = [line.words[0]?.text, line.words.at(-1)?.text];
  return [
    `${place} ${text}`,
    ...Array.from(text.matchAll(/\d{1,4}/g), ([number]) => number).flatMap((number) => {
      const offset = Number(number) - page;
      const key = `${place} ${offset} ${withoutNumber(text, number)}`;
      return ends.includes(number) ? [key, `${place} ${offset}`] : [key];
    }),
  ];
}

/** The text with a sign in the place of this number. */
export const withoutNumber = (text: string, number: string): string =>
  text.replace(new RegExp(`(?<!\\d)${number}(?!\\d)`), '#');
