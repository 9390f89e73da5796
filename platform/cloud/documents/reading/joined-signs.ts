import type { AlignedTable } from './aligned-tables';
import type { Word } from './lines';
import { CURRENCY_SIGN } from './numbers';

/** Accounts have currency signs in line with each other, apart from their amounts: both are one column. */
export function withJoinedSigns(table: AlignedTable): AlignedTable {
  const isSign = (words: readonly Word[] = []): boolean =>
    words.length === 1 && CURRENCY_SIGN.test(words[0]?.text ?? '');
  const isPart = table.columns.map((_, column) => {
    const rows = table.rows.filter((row) => row[column]?.length);
    // A head may stand above the signs, with nothing beside it.
    return (
      rows.some((row) => isSign(row[column])) &&
      rows.every((row) => isSign(row[column]) || row[column + 1]?.length === 0)
    );
  });
  if (!isPart.includes(true)) return table;
  const isKept = (_: unknown, column: number): boolean => !isPart[column];
  const rows = table.rows.map((row) =>
    row.map((cell, column) => (isPart[column - 1] ? [...(row[column - 1] ?? []), ...cell] : cell)).filter(isKept),
  );
  const columns = table.columns.map(({ x0, x1 }, column) => ({
    x0: isPart[column - 1] ? (table.columns[column - 1]?.x0 ?? x0) : x0,
    x1,
  }));
  return { ...table, rows, columns: columns.filter(isKept) };
}
