import { overlapAcross } from '../area';
import { COLUMNS, kindOf } from './labels';
import { hasPrice, says } from './rows';
import type { Piece, PlacedFigure, Row } from './rows';
import { isSame, sumOf } from './sums';
import type { Sums } from './sums';

export interface LineItem {
  description: string;
  quantity?: number | undefined;
  unitPrice?: number | undefined;
  amount: number;
}

type ColumnName = keyof typeof COLUMNS;

/** In heights of a line. */
const MAX_GAP = 0.7;

/**
 * If the items don't make one of the sums, some are missing, or were misread; without any, prices must tell. The second half
 * may be a copy of the first.
 */
export function checkedItems(found: LineItem[], { subtotal, tax = 0, total }: Sums): LineItem[] {
  const sums = [subtotal, total, total && total - tax].filter((sum) => sum !== undefined);
  const isWhole = (items: readonly LineItem[]): boolean =>
    sums.length > 0
      ? sums.some((sum) => isSame(sum, amountOf(items)))
      : 2 * items.filter((item) => item.unitPrice !== undefined).length > items.length;
  return [found, found.slice(0, found.length / 2)].find(isWhole) ?? [];
}

export const amountOf = (items: readonly LineItem[]): number => sumOf(items.map(({ amount }) => amount));

/** A row with at least two of the words that head the columns of items. */
export function headsOf({ pieces, amounts }: Row): readonly Piece[] | undefined {
  const heads = pieces.filter(({ plain }) => Object.values(COLUMNS).some((words) => words.test(plain)));
  return amounts.length === 0 && heads.length > 1 ? heads : undefined;
}

/** A row with the words of a sum, or with what those above make; shipping and discounts may be among the items. */
function isSum(row: Row, above: readonly LineItem[]): boolean {
  const amount = isItem(row) ? undefined : row.amounts.at(-1);
  const kinds = row.pieces.map(({ plain }) => kindOf(plain) ?? 'reduction');
  const isNamed = kinds.some((kind) => kind !== 'reduction' && kind !== 'surcharge');
  return !!amount && (isNamed || (above.length > 1 && isSame(amount.value, amountOf(above))));
}

/** The rows above the sums. */
export function itemsIn(rows: readonly Row[]): LineItem[] {
  const items: LineItem[] = [];
  let heads: readonly Piece[] = [];
  let isOpen = !rows.some(headsOf);
  /** The last line of an item. */
  let above: Row | undefined;
  for (const row of rows) {
    const own = headsOf(row);
    const last = items.at(-1);
    if (own) [heads, isOpen, above] = [own, true, undefined];
    else if (isSum(row, items)) [isOpen, above] = [false, undefined];
    else if (hasPrice(row) && row.pieces.some(says) && (isOpen || isItem(row))) {
      items.push(read(row, heads));
      above = row;
    } else if (last && above && goesOn(above, row)) {
      last.description += ` ${row.pieces[0]?.text}`;
      above = row;
    }
  }
  return items;
}

/** Whether a line holds the rest of the description above it. */
const goesOn = (above: Row, { page, y0, y1, pieces: [piece, ...others] }: Row): boolean =>
  page === above.page &&
  y0 - above.y1 < MAX_GAP * (y1 - y0) &&
  !!piece &&
  others.length === 0 &&
  above.pieces.some((text) => [text, piece].every(says) && overlapAcross(text, piece) > 0);

function read(row: Row, heads: readonly Piece[]): LineItem {
  const isBelow = (name: ColumnName, piece: Piece): boolean =>
    heads.some((head) => COLUMNS[name].test(head.plain) && overlapAcross(head, piece) > 0);
  const [amount = row.amounts.at(-1), quantity, unitPrice] = factorsIn(row) ?? [
    undefined,
    row.figures.find(({ piece }) => isBelow('quantity', piece)),
    row.amounts.find(({ piece }) => isBelow('unitPrice', piece)),
  ];
  const texts = row.pieces.filter(says).sort((a, b) => b.text.length - a.text.length);
  const main = texts.find((piece) => isBelow('description', piece)) ?? texts[0];
  // “2 x bowl”
  const isCounted = quantity?.from === 0 && quantity.piece === main;
  return {
    description: (isCounted ? main.text.slice(quantity.to).replace(/^ (?:[x×] )?/, '') : main?.text) ?? '',
    quantity: quantity?.value,
    unitPrice: unitPrice === amount ? undefined : unitPrice?.value,
    amount: amount?.value ?? 0,
  };
}

/** An amount with the count and the price that make it; the price stands behind, or has a currency. */
function factorsIn({ amounts, figures }: Row): PlacedFigure[] | undefined {
  const prices = figures.toSorted((a, b) => Number(a.isMoney) - Number(b.isMoney)).reverse();
  for (const amount of amounts.toReversed()) {
    for (const price of prices.filter((figure) => figure !== amount)) {
      const isCount = (figure: PlacedFigure): boolean =>
        figure !== amount && figure !== price && isSame(figure.value * price.value, amount.value);
      const count = figures.find(isCount);
      if (count) return [amount, count, price];
    }
  }
  return undefined;
}

/** Something that is counted and priced, whatever its name says. */
export const isItem = (row: Row): boolean => !!factorsIn(row);
