import { linesOf } from './lines';
import type { Line, Word } from './lines';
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
  const begins = (line: Line): boolean => {
    const count = entries.filter((cell) => cell.some((word) => line.words.includes(word))).length;
    return count >= Math.max(2, entries.length * 0.6);
  };
  const starts = lines.filter(begins);
  // A text beside a few short lines is one row; a list has entries all the way down.
  const last = lines.findLastIndex(begins);
  const isFull = entries.length === filled && starts.length > lines.length * 0.7;
  const isList = starts.length > 2 && last > lines.length * 0.6;
  if (starts.length < 2 || !(isFull || isList)) return [row];
  const rowOf = (word: Word): number => {
    const line = lines.findIndex(({ words }) => words.includes(word));
    return Math.max(
      0,
      starts.findLastIndex((start) => lines.indexOf(start) <= line),
    );
  };
  const rows = starts.map(() => row.map((): Word[] => []));
  row.forEach((cell, column) => {
    for (const word of cell) rows[rowOf(word)]?.[column]?.push(word);
  });
  return rows;
}
