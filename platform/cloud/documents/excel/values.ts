import type { CellValue } from './cell-value';
import { datesIn } from './dates';
import { formatOf, numbersIn } from './numbers';
import type { Notation } from './numbers';

interface Placed {
  text: string;
  column: number;
  /** How many it takes. */
  columns: number;
}

/** The amounts, days and hours of a table: each column decides for itself. */
export function valuesIn<Cell extends Placed>(
  rows: readonly (readonly Cell[])[],
  usual: Notation,
): Map<Cell, CellValue> {
  const notation = { ...usual, isAccount: usual.isAccount || hasLosses(rows) };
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

const LOSS = /^\(\d+[.,]\d+\)$/;
const GAIN = /^\d[\d.,]*[.,]\d+$/;
/** A sum of shares in parentheses may stand without them. */
const LEAST_GAINS = 3;

/** Whether amounts in parentheses share their rows and columns with plain ones; errors of measurement have their own. */
function hasLosses(rows: readonly (readonly Placed[])[]): boolean {
  const gains = new Map<number, number>();
  for (const { text, column } of rows.flat()) if (GAIN.test(text)) gains.set(column, (gains.get(column) ?? 0) + 1);
  const areBeside = rows.flatMap((row) =>
    row
      .filter(({ text }) => LOSS.test(text))
      .map(({ column }) => (gains.get(column) ?? 0) >= LEAST_GAINS && row.some(({ text }) => GAIN.test(text))),
  );
  return areBeside.length > 2 && areBeside.every(Boolean);
}
