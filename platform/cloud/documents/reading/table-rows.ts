import { median } from '../usual-values';
import { around, heightOf, runsOf, widthOf } from './area';
import type { Area } from './area';
import { isFigure, linesOf } from './lines';
import { goesOn as isOneSentence } from './steps';
import type { Line, Word } from './lines';

/** The words of each cell, by row and column. */
export type Rows = Word[][][];

/** By how much lower the next line of a text is at least, in sizes of a letter. */
const SHIFT = 0.75;
/** By how much closer to its row than to the next one a line stands, in heights of it. */
const CLOSER = 0.2;

/** Lines closer than text can be are of one row: an amount stands beside the middle of two lines. */
export const besideEachOther = (lines: readonly Line[]): Line[][] =>
  runsOf(lines, (line, last) => line.y1 - last.y1 < Math.min(...line.words.map((word) => word.size)) * SHIFT);

/**
 * Lines that are drawn between all rows say what these are, and others where one ends. Elsewhere, a row goes on where a text
 * does, and where a line stands closer to it than to the next one; no cell has two amounts or grounds.
 */
export function rowsOf(lines: Rows, rules: readonly number[] = []): Rows {
  const columns = (lines[0] ?? []).map((_, column) => around(columnOf(lines, column)));
  const areas = lines.map((line) => around(line.flat()));
  const isParted = (index: number): boolean =>
    rules.some((at) => at > middleOf(areas[index - 1]) && at < middleOf(areas[index]));
  const bands = runsOf([...lines.keys()], (index) => !isParted(index)).map((band) => band.map((at) => lines[at] ?? []));
  const isFull = (line: Rows[number]): boolean => 2 * countOf(line) > columns.length;
  const isOne = (band: Rows): boolean =>
    band.filter(isFull).length < 2 &&
    band.every((line) => band.every((other) => isBeside(line, other))) &&
    columns.every((_, at) => band.filter((line) => line[at]?.length && line[at].every(isFigure)).length < 2);
  if (bands.length > 2 && bands.every(isOne)) return bands.map((band) => columns.map((_, at) => columnOf(band, at)));
  const whites = areas.map(({ y0 }, index) => y0 - (areas[index - 1]?.y1 ?? -Infinity));
  const usual = median(whites.slice(1).filter((_, index) => countOf(lines[index + 1]) > 1));
  const widest = whites.slice(1).sort((a, b) => a - b)[Math.floor(whites.length * 0.75) - 1] ?? 0;
  const rows: Rows = [];
  lines.forEach((line, index) => {
    const [row, last] = [rows.at(-1) ?? [], lines[index - 1] ?? []];
    const [count, before] = [countOf(line), countOf(row)];
    const [above = 0, below = usual] = whites.slice(index);
    const room = heightOf(around(line.flat())) * CLOSER;
    const isClose = below > above + room;
    const isRest = columns.every((column, at) => {
      const [text = [], [next] = []] = [row[at], line[at]];
      if (!next || text.length === 0) return !next;
      return count < before && (isClose || (above < usual + room && goesOn(last[at] ?? [], next, column.x1)));
    });
    const isNew = columns.some((_, at) => {
      const [text = [], next = []] = [row[at], line[at]];
      const isBoth = text.length > 0 && next.length > 0;
      return isBoth && (text.at(-1)?.ground !== next[0]?.ground || [...text, ...next].every(isFigure));
    });
    // Where one text goes on within a sentence, the others do too, unless all lines stand as close.
    const isWithin =
      above + room < widest &&
      columns.some(({ x1 }, at) => isOneSentence(lineOf(last[at] ?? []), lineOf(line[at] ?? []), x1));
    // What a row is called may stand beside its last line.
    const isNamed =
      isClose && !row[0]?.length && !!line[0]?.length && row.every((text, at) => !text.length || !!line[at]?.length);
    if (!isNew && isBeside(line, row) && !isParted(index) && (isWithin || isRest || isNamed))
      line.forEach((cell, at) => row[at]?.push(...cell));
    else rows.push(line.map((cell) => [...cell]));
  });
  return rows;
}

/** The words of a column. */
export const columnOf = (rows: Rows, column: number): Word[] => rows.flatMap((row) => row[column] ?? []);

/** Whether no text of a line reaches below the next cell of a row. */
const isBeside = (line: Rows[number], row: Rows[number]): boolean =>
  line.every((text, at) => {
    const next = row.slice(at + 1).find((cell) => cell.length > 0);
    return !next || text.length === 0 || around(text).x1 < around(next).x0;
  });

const middleOf = (area: Area | undefined): number => ((area?.y0 ?? 0) + (area?.y1 ?? 0)) / 2;
const lineOf = (words: readonly Word[]) => ({ words: [...words], ...around(words) });
const countOf = (row: readonly Word[][] = []): number => row.filter((cell) => cell.length > 0).length;

/** Whether a text had no more room in its column; entries of one word each are no text, nor is an amount. */
function goesOn(text: readonly Word[], next: Word, right: number): boolean {
  const line = around(linesOf(text).slice(-1));
  const [first, second] = text;
  const isSentence = !!first && /^\P{N}*\p{L}/u.test(first.text) && (!!second || /^\p{Ll}/u.test(next.text));
  // Figures never go on below.
  const isFull = /^\P{N}*\p{L}\P{N}*$/u.test(next.text) && line.x1 + next.size * 0.25 + widthOf(next) > right;
  return isSentence && isFull;
}
