import { around, heightOf } from './area';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import type { Table } from './ruled-tables';

/** In heights of a line. */
const MAX_GAP = 2.5;

/** Sums often stand below the last drawn line, in the columns of the table: they are rows of it. */
export function withSums(table: Table, words: readonly Word[]): Table {
  const middleOf = (word: Word): number => (word.x0 + word.x1) / 2;
  const below = words.filter(
    (word) => word.y0 > table.y1 - 2 && middleOf(word) > table.x0 && middleOf(word) < table.x1,
  );
  const sums: Line[] = [];
  for (const line of linesOf(below)) {
    const above = sums.at(-1)?.y1 ?? table.y1;
    if (line.y0 - above > heightOf(line) * MAX_GAP || !keepsTo(line, table)) break;
    sums.push(line);
  }
  if (sums.length === 0) return table;
  const rows = sums.map((line) =>
    table.columns.map((_, column) =>
      line.parts.flatMap((part) => (lastColumn(part.x1, table) === column ? part.words : [])),
    ),
  );
  return {
    ...table,
    ...around([table, ...sums]),
    rows: [...table.rows, ...rows],
    ...(table.heights && { heights: [...table.heights, ...sums.map(heightOf)] }),
  };
}

/** Whether the line has several texts, each in a column of its own and the last one in the last column. */
function keepsTo({ parts }: Line, table: Table): boolean {
  const columns = parts.map((part) => lastColumn(part.x1, table));
  return (
    parts.length > 1 &&
    columns.at(-1) === table.columns.length - 1 &&
    columns.every(
      (column, index) =>
        index === 0 ||
        (column > (columns[index - 1] ?? 0) && (parts[index]?.x0 ?? 0) > (table.columns[column] ?? 0) - 2),
    )
  );
}

/** The column that a text ends in: names of sums reach over several, and end beside their amount. */
const lastColumn = (x1: number, { columns }: Table): number => columns.findLastIndex((side) => side < x1 - 2);
