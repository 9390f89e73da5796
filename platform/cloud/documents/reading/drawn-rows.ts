import { linesOf } from './lines';
import type { Word } from './lines';
import { isRunning } from './wrapped-lines';

/** In points, on both sides of a cell's text, at least. */
const MARGINS = 4;

/**
 * Often a line is drawn below several rows only. They are told apart by the lines on which most columns have a text; where
 * one of the columns has longer texts, a row begins where the others do.
 */
export function rowsIn(row: Word[][], widthOf: (column: number) => number): Word[][][] {
  const lines = linesOf(row.flat());
  const cells = row.map(linesOf);
  const filled = cells.filter((cell) => cell.length > 0).length;
  if (lines.length < 2 || filled < 2) return [row];
  const isText = cells.map((cell, column) => isRunning(cell, widthOf(column) - MARGINS));
  const entries = row.filter((cell, column) => cell.length > 0 && !isText[column]);
  const lineOf = new Map(lines.flatMap((line, index) => line.words.map((word) => [word, index] as const)));
  /** How many entries have a text on each line. */
  const counts = lines.map(() => 0);
  for (const cell of entries) {
    for (const line of new Set(cell.map((word) => lineOf.get(word) ?? 0))) counts[line] = (counts[line] ?? 0) + 1;
  }
  const enough = Math.max(2, entries.length * 0.6);
  const starts = counts.flatMap((count, line) => (count >= enough ? [line] : []));
  // A text beside a few short lines is one row; a list has entries all the way down.
  const isFull = entries.length === filled && starts.length > lines.length * 0.7;
  const isList = starts.length > 2 && (starts.at(-1) ?? 0) > lines.length * 0.6;
  if (starts.length < 2 || !(isFull || isList)) return [row];
  const rowOf = (word: Word): number => {
    const own = starts.findLastIndex((start) => start <= (lineOf.get(word) ?? 0));
    return Math.max(0, own);
  };
  const rows = starts.map(() => row.map((): Word[] => []));
  row.forEach((cell, column) => {
    for (const word of cell) rows[rowOf(word)]?.[column]?.push(word);
  });
  return rows;
}
