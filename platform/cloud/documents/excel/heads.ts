import { textOf } from '../reading/lines';
import type { Table } from '../reading/tables';
import { numberIn } from './numbers';
import type { Notation } from './numbers';

export const MAX_HEADS = 3;
const FEW_ROWS = 10;

/** How many rows at the top name the columns: as lines tell, or names above a column of numbers. */
export function headRows({ heads, rows, columns }: Table, notation: Notation): number {
  if (heads !== undefined) return heads;
  const first = rows.findIndex((row) => row.flat().some((word) => /\d/.test(word.text)));
  if (first < 1 || first > MAX_HEADS) return 0;
  const below = rows.slice(first, first + FEW_ROWS);
  const isNamed = columns.some((_, column) => {
    const numbers = below.filter((row) => numberIn(textOf(row[column] ?? []), notation)).length;
    return numbers > below.length / 2 && !!rows[first - 1]?.[column]?.length;
  });
  return isNamed ? first : 0;
}
