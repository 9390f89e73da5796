import { median } from '../usual-values';
import { around, heightOf, near, runsOf, widthOf } from './area';
import type { Area } from './area';
import { linesOf, looksLike } from './lines';
import { goesOn as isOneSentence } from './steps';
import type { Line, Word } from './lines';

/** The words of each cell, by row and column. */
export type Rows = Word[][][];

/** By how much lower the next line of a text is at least, in sizes of a letter. */
const SHIFT = 0.75;
/** By how much the lines of a text may differ in their distance. */
const WIDER = 1.2;
/** By how much closer to its row than to the next one a line stands, in heights of it. */
const CLOSER = 0.2;

/** Lines closer than text can be are of one row: an amount stands beside the middle of two lines. */
export const besideEachOther = (lines: readonly Line[]): Line[][] =>
  runsOf(lines, (line, last) => line.y1 - last.y1 < Math.min(...line.words.map((word) => word.size)) * SHIFT);

interface Column extends Pick<Area, 'x0' | 'x1'> {
  /** The least distance between two of its lines. */
  pitch: number;
}

/** A row goes on where a text does, and where a line stands closer to it than to the next one. */
export function rowsOf(lines: Rows): Rows {
  const columns = (lines[0] ?? []).map((_, column): Column => {
    const cells = lines.flatMap((line) => (line[column]?.length ? [line[column]] : []));
    const bottoms = cells.map((cell) => around(cell).y1);
    return {
      ...around(cells.flat()),
      pitch: Math.min(...bottoms.slice(1).map((bottom, index) => bottom - (bottoms[index] ?? 0))),
    };
  });
  const areas = lines.map((line) => around(line.flat()));
  const whites = areas.map(({ y0 }, index) => y0 - (areas[index - 1]?.y1 ?? -Infinity));
  const usual = median(whites.slice(1).filter((_, index) => countOf(lines[index + 1]) > 1));
  const rows: Rows = [];
  lines.forEach((line, index) => {
    const row = rows.at(-1) ?? [];
    const [count, before] = [countOf(line), countOf(row)];
    const [above = 0, below = usual] = whites.slice(index);
    const room = heightOf(around(line.flat())) * CLOSER;
    const isNote = count === 1 && below > above + room;
    const isRest = columns.every((column, at) => {
      const [text = [], [next] = []] = [row[at], line[at]];
      if (!next || text.length === 0) return !next;
      return count < before && (isNote || goesOn(lines[index - 1]?.[at] ?? [], next, column));
    });
    // Where one text goes on within a sentence, the others do too; amounts may stand beside its last line.
    const isLed = countOf(lines[index - 1]) < count && (whites[index - 1] ?? 0) > above + room;
    const isWithin = columns.some((column, at) => {
      const [text = [], next = []] = [lines[index - 1]?.[at], line[at]];
      const [[last], [first]] = [text, next];
      if (!last || !first) return false;
      // A heading looks different.
      const isAlike = looksLike(last.font, first.font) && near(last.size, first.size, 0.5);
      const isSentence = above < 1.5 * room && isOneSentence(lineOf(text), lineOf(next), column.x1);
      return isSentence || (isLed && isAlike && goesOn(text, first, column));
    });
    if (isWithin || isRest) line.forEach((cell, at) => row[at]?.push(...cell));
    else rows.push(line.map((cell) => [...cell]));
  });
  return rows;
}

const lineOf = (words: readonly Word[]) => ({ words: [...words], ...around(words) });
const countOf = (row: readonly Word[][] = []): number => row.filter((cell) => cell.length > 0).length;

/** Whether a text had no more room in its column; entries of one word each are no text, nor is an amount. */
function goesOn(text: readonly Word[], next: Word, column: Column): boolean {
  const line = around(linesOf(text).slice(-1));
  const [first, second] = text;
  const isSentence = !!first && /^\P{N}*\p{L}/u.test(first.text) && (!!second || /^\p{Ll}/u.test(next.text));
  // Figures never go on below.
  const room = Math.min(widthOf(column) - widthOf(line), column.x1 - line.x1);
  const isFull = /^\P{N}*\p{L}\P{N}*$/u.test(next.text) && widthOf(next) + next.size * 0.25 > room;
  return isSentence && isFull && next.y1 - line.y1 < column.pitch * WIDER;
}
