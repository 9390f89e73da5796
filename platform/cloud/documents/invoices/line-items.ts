import { heightOf, overlapAcross } from '../reading/area';
import { COLUMNS, kindOf } from './labels';
import { says } from './rows';
import type { Piece, PlacedFigure, Row } from './rows';
import { isSame, sumOf } from './sums';
import type { Sums } from './sums';

export interface LineItem {
  description: string;
  quantity?: number;
  unitPrice?: number;
  amount: number;
}

type ColumnName = keyof typeof COLUMNS;

interface Item {
  row: Row;
  heads: readonly Piece[];
  /** Lines of the description that stand below. */
  more: Row[];
}

/** “Item number” heads no descriptions. */
const NUMBER = /num(?:mer|ber|ero)|\bn[or]\b|nr\.?$|#|\bcod[eo]?\b|sku/;
const COLUMN_NAMES = Object.keys(COLUMNS) as ColumnName[];
/** In heights of a line. */
const MAX_GAP = 0.7;

/** The rows above the sums: if they make one of them, or all count and price something. */
export function lineItems(rows: readonly Row[], { total, tax }: Sums): LineItem[] {
  const sums = rows.filter(isSum).flatMap(({ amounts }) => amounts.map(({ value }) => value));
  if (total !== undefined) sums.push(total - (tax ?? 0));
  const isWhole = (list: readonly LineItem[]): boolean => {
    const sum = sumOf(list.map(({ amount }) => amount));
    return sum !== 0 && sums.some((value) => isSame(value, sum));
  };
  const found = itemsIn(rows);
  const lists = listsOf(found);
  // Shipping and discounts may also come after the sum of the items.
  const others = listsOf(found.filter(({ row }) => !row.pieces.some(isChange)));
  const priced = (list: readonly LineItem[]): number => list.filter(isPriced).length;
  return (
    [...lists, ...others].filter(isWhole).sort((a, b) => priced(b) - priced(a))[0] ??
    lists.find((list) => list.length === found.length && list.every(isPriced)) ??
    // Some are missing, or were misread, if they don't make the sums that stand there.
    (sums.length > 0 ? [] : (lists[1] ?? []))
  );
}

const isPriced = ({ quantity, unitPrice, amount }: LineItem): boolean =>
  quantity !== undefined && unitPrice !== undefined && isSame(quantity * unitPrice, amount);

const isHead = (name: ColumnName, { plain }: Piece): boolean =>
  COLUMNS[name].test(plain) && !(name === 'description' && NUMBER.test(plain));

/** A row with at least two of the words that head the columns of items. */
export function headsOf({ pieces, amounts }: Row): readonly Piece[] | undefined {
  const heads = pieces.filter((piece) => COLUMN_NAMES.some((name) => isHead(name, piece)));
  const isTable = heads.some((piece) => isHead('amount', piece) || isHead('unitPrice', piece));
  return amounts.length === 0 && heads.length > 1 && isTable ? heads : undefined;
}

const isChange = ({ plain }: Piece): boolean => ['reduction', 'surcharge'].includes(kindOf(plain) ?? '');

/** Rows with the words of a sum; shipping and discounts may be among the items. */
const isSum = (row: Row): boolean =>
  row.amounts.length > 0 && !isItem(row) && row.pieces.some((piece) => kindOf(piece.plain) && !isChange(piece));

function itemsIn(rows: readonly Row[]): Item[] {
  const items: Item[] = [];
  let heads: readonly Piece[] = [];
  let isOpen = !rows.some(headsOf);
  for (const row of rows) {
    const [own, last] = [headsOf(row), items.at(-1)];
    if (own) [heads, isOpen] = [own, true];
    else if (isSum(row)) isOpen &&= items.length === 0;
    else if (row.amounts.length === 0) last?.more.push(...(goesOn(last, row) ? [row] : []));
    else if ((isOpen || isItem(row)) && row.pieces.some(says)) items.push({ row, heads, more: [] });
  }
  return items;
}

/** Whether a line holds the rest of the description above it. */
function goesOn({ row, more }: Item, next: Row): boolean {
  const above = more.at(-1) ?? row;
  const [piece, ...others] = next.pieces;
  const isClose = next.page === above.page && next.y0 - above.y1 < MAX_GAP * heightOf(next);
  return (
    isClose && !!piece && others.length === 0 && row.pieces.some((text) => says(text) && overlapAcross(text, piece) > 0)
  );
}

/** What the items are by their last amounts, and by those below each head. */
function listsOf(items: readonly Item[]): LineItem[][] {
  const heads = new Set(items.flatMap((item) => item.heads.filter((head) => isHead('amount', head))));
  return [undefined, ...heads].map((head) =>
    items.flatMap((item) => {
      const amount = item.row.amounts.findLast(({ piece }) => !head || overlapAcross(piece, head) > 0);
      return amount ? [read(item, amount)] : [];
    }),
  );
}

function read({ row, heads, more }: Item, amount: PlacedFigure): LineItem {
  const isBelow = (name: ColumnName, piece: Piece): boolean =>
    heads.some((head) => isHead(name, head) && overlapAcross(head, piece) > 0);
  const others = row.figures.filter((figure) => figure !== amount);
  const counts = others.filter(({ piece }) => isBelow('quantity', piece));
  const [quantity, unitPrice] = factorsOf(amount, [...counts, ...others]) ?? [
    counts[0],
    others.find(({ piece, isMoney }) => isMoney && isBelow('unitPrice', piece)),
  ];
  const texts = row.pieces.filter(says);
  const named = texts.filter((piece) => isBelow('description', piece));
  const used = [quantity, unitPrice, amount];
  const description = (named.length > 0 ? named : texts).map((piece) => without(piece, used));
  return {
    description: [...description, ...more.flatMap(({ pieces }) => pieces.map(({ text }) => text))].join(' '),
    ...(quantity && { quantity: quantity.value }),
    ...(unitPrice && { unitPrice: unitPrice.value }),
    amount: amount.value,
  };
}

/** A count and a price that make the amount; the price stands behind, or has a currency. */
function factorsOf({ value }: PlacedFigure, figures: readonly PlacedFigure[]): PlacedFigure[] | undefined {
  const prices = value === 0 ? [] : figures.toSorted((a, b) => Number(a.isMoney) - Number(b.isMoney)).reverse();
  for (const price of prices) {
    const count = figures.find((other) => other !== price && isSame(other.value * price.value, value));
    if (count) return [count, price];
  }
  return undefined;
}

/** Something that is counted and priced, whatever its name says. */
export function isItem({ figures }: Row): boolean {
  const amount = figures.at(-1);
  return !!amount?.isMoney && !!factorsOf(amount, figures.slice(0, -1));
}

/** “2 x bowl” without its figures; within a sentence they belong to it. */
function without(piece: Piece, used: readonly (PlacedFigure | undefined)[]): string {
  const { text } = piece;
  const own = used.filter((figure) => figure?.piece === piece);
  const from = own.find((figure) => figure?.from === 0)?.to ?? 0;
  const to = own.find((figure) => figure?.to === text.length)?.from ?? text.length;
  return text
    .slice(from, to)
    .replace(/^\s*[x×]\s|\s[x×]\s*$/g, '')
    .trim();
}
