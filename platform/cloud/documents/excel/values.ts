import { datesIn } from './dates';
import { formatOf, numbersIn } from './numbers';
import type { Notation } from './numbers';

/** What one can calculate with, and how Excel shows it as the paper does. */
export interface CellValue {
  value: number;
  format: string | undefined;
}

interface Placed {
  text: string;
  column: number;
  /** How many it takes. */
  columns: number;
}

/** The amounts, days and hours of a table: each column decides for itself. */
export function valuesIn<Cell extends Placed>(
  rows: readonly (readonly Cell[])[],
  notation: Notation,
): Map<Cell, CellValue> {
  const cells = rows.flat().filter(({ text }) => text);
  const columns = [...new Set(cells.map(({ column }) => column))].map((at) =>
    cells.filter((cell) => cell.column === at && cell.columns === 1),
  );
  const across = cells.filter((cell) => cell.columns > 1).map((cell) => [cell]);
  const numbers = new Map([...columns, ...across].flatMap((own) => [...numbersIn(own, notation)]));
  const values = [...numbers].map(([cell, number]) => {
    const value = cell.text.includes('%') ? Number((number.value / 100).toPrecision(15)) : number.value;
    return [cell, { value, format: formatOf(number) }] as const;
  });
  return new Map([...columns.flatMap((own) => [...datesIn(own, notation.dayOrder)]), ...values]);
}
