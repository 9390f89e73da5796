import type { Grid } from './grids';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import { columnsOf, columnsUnder } from './table-columns';

/** With a side wherever each row between two drawn lines has its texts apart at the same places. */
export function withOpenColumns(grid: Grid, words: readonly Word[]): Grid {
  const { xs, ys } = grid;
  const rowOf = ({ y0, y1 }: Line): number => ys.findLastIndex(({ from }) => from <= (y0 + y1) / 2);
  const open = xs.slice(1).flatMap((right, index) => {
    const left = xs[index]?.to ?? 0;
    const lines = linesOf(words.filter(({ x0, x1 }) => (x0 + x1) / 2 > left && (x0 + x1) / 2 < right.from));
    if (lines.length < 2 || new Set(lines.map(rowOf)).size < lines.length) return [];
    const columns = columnsOf(lines);
    const isInColumns = ({ parts }: Line): boolean =>
      parts.length === columns.length && parts.every((part) => columnsUnder(part, columns, 0) === 1);
    if (columns.length < 2 || !lines.every(isInColumns)) return [];
    return columns.slice(1).map(({ x0 }, at) => (x0 + (columns[at]?.x1 ?? x0)) / 2);
  });
  return { ...grid, xs: [...xs, ...open.map((at) => ({ from: at, to: at }))].sort((a, b) => a.from - b.from) };
}
