import { linesOf } from './lines';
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

/** The lines that return on many pages at the same place, but for the page's number: heads and feet of the document. */
export function runningLines(pages: readonly PageContent[]): RunningLines[] {
  const edges = pages.map((page) => edgeLines(page));
  const counts = new Map<string, number>();
  edges.forEach(({ head, foot }, page) => {
    const keys = new Set([...head, ...foot].map((line) => keyOf(line, page)));
    for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  });
  return edges.map(({ head, foot }, page) => {
    const returns = (line: Line): boolean =>
      (counts.get(keyOf(line, page)) ?? 0) >= Math.max(FEW_PAGES, pages.length * SHARE);
    return { head: head.filter(returns), foot: foot.filter(returns) };
  });
}

function edgeLines({ words, upright: { height } }: PageContent): RunningLines {
  return {
    head: linesOf(words.filter((word) => word.y1 < height * EDGE)),
    foot: linesOf(words.filter((word) => word.y0 > height * (1 - EDGE))),
  };
}

/** Other numbers count: the rows of a long table are alike as well. */
function keyOf({ words, y0 }: Line, page: number): string {
  const text = words.map((word) => (word.text === String(page + 1) ? '#' : word.text)).join(' ');
  return `${text} ${Math.round(y0 / 4)}`;
}
