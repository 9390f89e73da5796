import { CURRENCY_SIGN } from './numbers';
import type { Word } from './lines';
import type { Table } from './ruled-tables';

/** Accounts have currency signs in line with each other, apart from their amounts: both are one column. */
export function withJoinedSigns(table: Table): Table {
  const isSign = (words: readonly Word[]): boolean => words.length === 1 && CURRENCY_SIGN.test(words[0]?.text ?? '');
  const signs = table.columns.map((_, column) => {
    const rows = table.rows.filter((row) => row[column]?.length);
    // A head may stand above the signs, with nothing beside it.
    const isPart = (row: Word[][]): boolean => isSign(row[column] ?? []) || row[column + 1]?.length === 0;
    return rows.some((row) => isSign(row[column] ?? [])) && rows.every(isPart);
  });
  if (!signs.includes(true)) return table;
  const rows = table.rows.map((row) =>
    row.flatMap((cell, column) =>
      signs[column] ? [] : [[...((signs[column - 1] && row[column - 1]) || []), ...cell]],
    ),
  );
  return {
    ...table,
    rows,
    columns: table.columns.filter((_, column) => !signs[column - 1] || column === 0).slice(0, rows[0]?.length),
  };
}
