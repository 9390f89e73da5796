import { textOf } from '../reading/lines';
import type { DecimalSign } from '../reading/numbers';
import type { Table } from '../reading/tables';
import { amountIn } from './amounts';
import { AMOUNTS, COLUMNS, plainWords } from './labels';

export interface LineItem {
  description: string;
  quantity?: number;
  unitPrice?: number;
  amount?: number;
}

type Column = keyof typeof COLUMNS;

/** The rows between the head of the columns and the sums. */
export function lineItemsOf({ rows }: Table, decimalSign: DecimalSign): LineItem[] {
  const cells = rows.map((row) => row.map((cell) => textOf(cell).replaceAll('\n', ' ')));
  const heads = cells.map(headOf);
  const start = heads.findIndex((head) => head !== undefined);
  const head = heads[start];
  if (!head) return [];
  const items: LineItem[] = [];
  for (const row of cells.slice(start + 1)) {
    const valueOf = (column: Column): number | undefined => {
      const place = head.get(column);
      return place === undefined ? undefined : amountIn(row[place] ?? '', decimalSign);
    };
    const description = row[head.get('description') ?? 0] ?? '';
    const amount = valueOf('amount');
    if (isSum(row)) break;
    const last = items.at(-1);
    // The rest of a longer description stands alone on its line.
    if (amount === undefined) {
      if (last && description && row.filter(Boolean).length === 1) last.description += ` ${description}`;
      continue;
    }
    if (!description) continue;
    const [quantity, unitPrice] = [valueOf('quantity'), valueOf('unitPrice')];
    items.push({
      description,
      ...(quantity !== undefined && { quantity }),
      ...(unitPrice !== undefined && { unitPrice }),
      amount,
    });
  }
  return items;
}

/** Where the columns stand, if this row names at least three of them, or both of two. */
function headOf(row: readonly string[]): Map<Column, number> | undefined {
  const head = new Map<Column, number>();
  row.forEach((cell, place) => {
    const text = plainWords(cell);
    // “Unit price” is no amount, and the last “total” is the one of the row.
    const column = (['quantity', 'unitPrice', 'amount', 'description'] as const).find(
      (name) => COLUMNS[name].test(text) && (name === 'amount' || !head.has(name)),
    );
    if (column) head.set(column, place);
  });
  const price = head.get('unitPrice');
  if (row.filter(Boolean).length === 2 && head.size === 2 && price !== undefined)
    head.set('amount', price).delete('unitPrice');
  return head.has('amount') && head.size >= Math.min(3, row.filter(Boolean).length) ? head : undefined;
}

const isSum = (row: readonly string[]): boolean => {
  const texts = row.filter(Boolean);
  const first = plainWords(texts[0] ?? '');
  return texts.length <= 2 && [...AMOUNTS.subtotal, ...AMOUNTS.total].some((label) => label.exec(first)?.index === 0);
};
