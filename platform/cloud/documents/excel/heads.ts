import { textOf } from '../reading/blocks';
import type { Row, Table } from '../reading/blocks';
import { numberIn } from './numbers';
import type { Notation } from './numbers';

const MAX_HEADS = 3;
const FEW_ROWS = 10;

const textAt = ({ cells }: Row, column: number): string =>
  textOf(cells.find((cell) => cell.column === column)?.blocks ?? []);

/** How many rows at the top name the columns: those above a column of numbers. */
export function headRows({ rows, columns }: Table, notation: Notation): number {
  const first = rows.findIndex((row) => columns.some((_, column) => /\d/.test(textAt(row, column))));
  const last = rows[first - 1];
  if (!last || first > MAX_HEADS) return 0;
  const isHead = columns.some((_, column) => textAt(last, column) && isNumeric(rows.slice(first), column, notation));
  return isHead ? first : 0;
}

/** Whether most of the texts of a column are numbers, as far as its first rows tell. */
export function isNumeric(rows: readonly Row[], column: number, notation: Notation): boolean {
  const texts = rows.slice(0, FEW_ROWS).flatMap((row) => textAt(row, column) || []);
  return texts.filter((text) => numberIn(text, notation)).length > texts.length / 2;
}
