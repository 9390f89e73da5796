import { heightOf, near, runsOf } from '../area';
import { median } from '../usual-values';
import type { Word } from './tesseract';

/** In heights of their line: the widest blank, by how much the begins of one column differ, and how far apart its rows are. */
const WIDEST = 1.2;
const SAME = 0.15;
const FARTHEST = 2;
/** In widths of the usual blank: wider white parts two texts. */
const WHITE = 1.8;
/** So many lines below each other have a word at one place if a column begins there: so many different ones, behind others. */
const LEAST_LINES = 5;
const LEAST_WORDS = 2;
const LEAST_BEFORE = 3;

/**
 * The words with which a text begins, instead of going on after a blank: what stands behind wide white, and the columns of
 * tables, which may stand as close as words do. Each line is sorted from left to right.
 */
export function textBegins(lines: readonly (readonly Word[])[]): Set<Word> {
  const gapsOf = (line: readonly Word[]): number[] =>
    line.slice(1).map((word, index) => (word.x0 - (line[index]?.x1 ?? 0)) / highest(line));
  const usual = median(lines.flatMap(gapsOf).filter((gap) => gap < WIDEST));
  const begins = lines.flatMap((line) => {
    const gaps = gapsOf(line);
    // The blanks of a justified line are all wide.
    const widest = Math.min(WIDEST, WHITE * Math.max(usual, ...gaps.toSorted((a, b) => a - b).slice(0, 1)));
    return line.filter((_, index) => index === 0 || (gaps[index - 1] ?? 0) > widest);
  });
  const rows = lines.toSorted((a, b) => (a[0]?.y1 ?? 0) - (b[0]?.y1 ?? 0));
  return new Set([...begins, ...lines.flat().filter((word) => isColumn(word, rows))]);
}

/** Whether this word and those above and below it begin at one place, behind others. */
function isColumn(word: Word, rows: readonly (readonly Word[])[]): boolean {
  const across = rows.filter((row) => (row[0]?.x1 ?? Infinity) < word.x0 && (row.at(-1)?.x1 ?? 0) > word.x0);
  const pairs = across.map((row) => {
    const at = row.findIndex(({ x0 }) => near(x0, word.x0, SAME * highest(row)));
    const last = row[at - 1];
    const next = row[at];
    // A telephone number has blanks at one place as well.
    const isNumber = /\d$/.test(last?.text ?? '') && /^\d/.test(next?.text ?? '');
    return last && next && !isNumber ? { row, last, next } : { row };
  });
  const isNext = (pair: (typeof pairs)[number], above: (typeof pairs)[number]): boolean =>
    !!pair.next && !!above.next && pair.next.y0 - above.next.y1 < FARTHEST * highest(pair.row);
  const run = runsOf(pairs, isNext).find((own) => own.some(({ next }) => next === word)) ?? [];
  const count = (side: 'last' | 'next'): number => new Set(run.map((pair) => pair[side]?.text)).size;
  return run.length >= LEAST_LINES && count('last') >= LEAST_BEFORE && count('next') >= LEAST_WORDS;
}

const highest = (line: readonly Word[]): number => Math.max(...line.map(heightOf));
