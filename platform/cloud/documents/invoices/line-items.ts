import { heightOf, overlapAcross } from '../reading/area';
import { COLUMNS, kindOf } from './labels';
import { hasPrice, says } from './rows';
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

/** What the rows above the sums may be: by each column of amounts, and without shipping and discounts. */
export function itemLists(rows: readonly Row[]): LineItem[][] {
  const found = itemsIn(rows);
  const priced = (list: readonly LineItem[]): number => list.filter(isPriced).length;
  return [found, found.filter(({ row }) => !row.pieces.some(isChange))]
    .flatMap(listsOf)
    .sort((a, b) => priced(b) - priced(a));
}

/** If the items don't make one of the sums, some are missing, or were misread; without any, prices must tell. */
export function lineItems(lists: readonly LineItem[][], { subtotal, tax = 0, total }: Sums): LineItem[] {
  const sums = [subtotal, total, total && total - tax].filter((sum) => sum !== undefined);
  const isWhole = (list: readonly LineItem[]): boolean =>
    sums.length === 0
      ? list.filter(isPriced).length > list.length / 2
      : sums.some((sum) => isSame(sum, sumOf(list.map(({ amount }) => amount))));
  return lists.find(isWhole) ?? [];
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

/** A row with the words of a sum, or with what those above make; shipping and discounts may be among the items. */
function isSum(row: Row, above: readonly Item[]): boolean {
  const sum = sumOf(above.map((item) => item.row.amounts.at(-1)?.value ?? 0));
  const isNamed = row.pieces.some((piece) => kindOf(piece.plain) && !isChange(piece));
  const amount = isItem(row) ? undefined : row.amounts.at(-1);
  return !!amount && (isNamed || (above.length > 1 && isSame(amount.value, sum)));
}

function itemsIn(rows: readonly Row[]): Item[] {
  const items: Item[] = [];
  let heads: readonly Piece[] = [];
  let isOpen = !rows.some(headsOf);
  for (const row of rows) {
    const [own, last] = [headsOf(row), items.at(-1)];
    if (own) [heads, isOpen] = [own, true];
    else if (isSum(row, items)) isOpen &&= items.length === 0;
    else if (!hasPrice(row)) last?.more.push(...(goesOn(last, row) ? [row] : []));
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
  return (heads.size > 0 ? [...heads] : [undefined]).map((head) =>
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
