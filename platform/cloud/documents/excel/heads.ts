import { textOf } from '../reading/lines';
import type { Rows, Table } from '../reading/tables';
import { numberIn } from './numbers';
import type { Notation } from './numbers';

const MAX_HEADS = 3;
const FEW_ROWS = 10;

/** How many rows at the top name the columns: as lines tell, or names above a column of numbers. */
export function headRows({ heads, rows, columns }: Table, notation: Notation): number {
  if (heads !== undefined) return heads;
  const first = rows.findIndex((row) => row.flat().some((word) => /\d/.test(word.text)));
  if (first < 1 || first > MAX_HEADS) return 0;
  const below = rows.slice(first);
  return columns.some((_, column) => rows[first - 1]?.[column]?.length && isNumeric(below, column, notation))
    ? first
    : 0;
}

/** Whether most of the texts of a column are numbers, as far as its first rows tell. */
export function isNumeric(rows: Rows, column: number, notation: Notation): boolean {
  const texts = rows.slice(0, FEW_ROWS).flatMap((row) => textOf(row[column] ?? []) || []);
  return texts.filter((text) => numberIn(text, notation)).length > texts.length / 2;
}
