import { parsePageIndexCsv } from '../../local-engine/parse-values';

// People count pages from 1, most stored lists from 0; every step from one to the other is here.

export interface ParsedPages {
  /** From 1, in the order given, each once; absent with an error. */
  readonly pages?: readonly number[];
  /** Nothing was typed: each field decides what that means. */
  readonly empty: boolean;
  /** What to tell the person about the first part that can't be read. */
  readonly error?: string;
}

export const PAGES_HINT = 'Use page numbers and ranges, like 1, 3–5.';

export const PAGE_ERROR_MESSAGES = {
  lastNotAvailable: '“last” isn’t available yet. Use page numbers, like 1, 3–5.',
  startsAtOne: `Pages start at 1. ${PAGES_HINT}`,
  notARange: (part: string) => `“${part}” isn’t a range. ${PAGES_HINT}`,
  notAPageNumber: (part: string) => `“${part}” isn’t a page number. ${PAGES_HINT}`,
} as const;

/** No document is as long; without a limit, a few typed ranges could hold up the window. */
const HIGHEST_PAGE = 100_000;

const SHOWN_PAGES = 8;

export function parsePageNumbers(text?: string): ParsedPages {
  const ranges = readRanges(text);
  if (typeof ranges === 'string') return { empty: false, error: ranges };
  const pages = new Set<number>();
  for (const { first, last } of ranges) {
    for (let page = first; page <= last; page++) pages.add(page);
  }
  return { pages: [...pages], empty: !text?.trim() };
}

/** The error of `parsePageNumbers` alone: for rules that run on every change, and don't need thousands of pages. */
export function pageNumbersError(text?: string): string | undefined {
  const ranges = readRanges(text);
  return typeof ranges === 'string' ? ranges : undefined;
}

/** The typed pages in ascending order, as `toPageExpression` writes them; "" when they can't be read. */
export function tidyPageNumbers(text?: string): string {
  const ranges = readRanges(text);
  if (typeof ranges === 'string') return '';
  const runs: PageRange[] = [];
  for (const range of ranges.sort((a, b) => a.first - b.first)) {
    const run = runs.at(-1);
    if (run && range.first <= run.last + 1) run.last = Math.max(run.last, range.last);
    else runs.push(range);
  }
  return writeRanges(runs);
}

/** A single page is a range of one. */
interface PageRange {
  first: number;
  last: number;
}

/** In the order given; a text says what is wrong with the first part that can't be read. */
function readRanges(text = ''): PageRange[] | string {
  const parts = text
    .split(',')
    .map((part) => part.trim())
    .filter((part) => part !== '');
  const ranges: PageRange[] = [];
  let room = HIGHEST_PAGE;
  for (const part of new Set(parts)) {
    const range = readPart(part);
    if (typeof range === 'string') return range;
    room -= range.last - range.first;
    if (room < 0) return PAGE_ERROR_MESSAGES.notARange(part);
    ranges.push(range);
  }
  return ranges;
}

function readPart(part: string): PageRange | string {
  if (part.toLowerCase() === 'last') return PAGE_ERROR_MESSAGES.lastNotAvailable;
  const [, from, to] = /^(\d+)(?:\s*[-–]\s*(\d+))?$/.exec(part) ?? [];
  if (from === undefined) return PAGE_ERROR_MESSAGES.notAPageNumber(part);

  const first = Number(from);
  const last = Number(to ?? from);
  if (to !== undefined) {
    return first < 1 || last < first || last > HIGHEST_PAGE ? PAGE_ERROR_MESSAGES.notARange(part) : { first, last };
  }
  if (first === 0) return PAGE_ERROR_MESSAGES.startsAtOne;
  return first > HIGHEST_PAGE ? PAGE_ERROR_MESSAGES.notAPageNumber(part) : { first, last };
}

/** "1, 3, 4 and 5"; long lists are cut. */
export function describePages(pages: readonly number[]): string {
  if (pages.length > SHOWN_PAGES) return `${pages.slice(0, SHOWN_PAGES).join(', ')}…`;
  const last = pages.at(-1);
  if (last === undefined) return '';
  return pages.length === 1 ? `${last}` : `${pages.slice(0, -1).join(', ')} and ${last}`;
}

/** The stored list, from 0. */
export function toPageIndices(pages: readonly number[]): string {
  return pages.map((page) => page - 1).join(',');
}

/** What a field shows for a stored list; parts that can't be read are left out. */
export function fromPageIndices(stored?: string): string {
  const pages = (stored ?? '').split(',').flatMap((part) => parsePageIndexCsv(part) ?? []);
  return toPageExpression([...new Set(pages)].sort((a, b) => a - b).map((index) => index + 1));
}

/** "1, 3–5": neighbours that follow each other are written as a range. */
export function toPageExpression(pages: readonly number[]): string {
  const runs: PageRange[] = [];
  for (const page of pages) {
    const run = runs.at(-1);
    if (run && page === run.last + 1) run.last = page;
    else runs.push({ first: page, last: page });
  }
  return writeRanges(runs);
}

const writeRanges = (ranges: readonly PageRange[]) =>
  ranges.map(({ first, last }) => (first === last ? `${first}` : `${first}–${last}`)).join(', ');

/** The stored form of Split: one list for each output file. */
export function toSplitRanges(files: readonly (readonly number[])[]): string {
  return files.map(toPageIndices).join('|');
}

export function fromSplitRanges(stored?: string): string[] {
  return (stored ?? '')
    .split('|')
    .filter((file) => file.trim() !== '')
    .map(fromPageIndices);
}
