import { heightOf } from '../reading/area';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import { COLUMNS } from './labels';
import type { Figure, Row, Text } from './rows';
import { isItem, isSame, kindOf } from './sums';
import type { Sums } from './sums';

export interface LineItem {
  description: string;
  quantity?: number;
  unitPrice?: number;
  amount: number;
}

type ColumnName = keyof typeof COLUMNS;

/** Amounts below each other, by the places of their items. */
type Column = ReadonlyMap<number, Figure>;

/** What a column is about, and where its head stands. */
interface Head extends Area {
  column?: ColumnName;
}

interface ItemRow {
  row: Row;
  heads: readonly Head[];
  /** Lines of the description that stand below. */
  more: readonly Row[];
}

/** “Item number” heads no descriptions. */
const NUMBER = /num(?:mer|ber|ero)|\bn[or]\b|nr\.?$|#|\bcod[eo]?\b|sku/;
const COLUMN_NAMES = Object.keys(COLUMNS) as ColumnName[];
/** In heights of a line. */
const [TOLERANCE, MAX_LINE_GAP] = [0.6, 0.7];

/** The rows above the sums: those that add up to them, or that count and price something, or that a head names. */
export function lineItems(rows: readonly Row[], { total, tax }: Sums): LineItem[] {
  const found = itemRows(rows);
  const sums = [
    ...rows.filter(isSum).flatMap(({ figures }) => figures.map(({ value }) => value)),
    ...(total !== undefined && tax !== undefined ? [total - tax] : []),
  ];
  const isSumOf = (amounts: Column): boolean => {
    const sum = [...amounts.values()].reduce((all, { value }) => all + value, 0);
    return sum !== 0 && sums.some((value) => isSame(value, sum));
  };
  // Shipping and discounts may also come after the sum of the items.
  const others = found.filter(({ row }) => !row.texts.some(({ plain }) => kindOf(plain) === 'adjustment'));
  const full = columnsOf(found).filter((column) => column.size === found.length);
  return (
    mostPriced(listsOf(found, columnsOf(found).filter(isSumOf))) ??
    mostPriced(listsOf(others, columnsOf(others).filter(isSumOf))) ??
    listsOf(found, full).findLast((list) => list.every(isPriced)) ??
    // Some are missing, or were misread, if they don't make the sums that stand there.
    (sums.length > 0 ? [] : found.flatMap(readBelowHead))
  );
}

function readBelowHead(item: ItemRow): LineItem[] {
  const amount = item.row.figures.findLast((figure) => headOf(figure, item) === 'amount');
  return amount ? [read(item, amount)] : [];
}

/** What the items are by each of these columns. */
const listsOf = (items: readonly ItemRow[], columns: readonly Column[]): LineItem[][] =>
  columns.map((column) =>
    items.flatMap((item, index) => {
      const amount = column.get(index);
      return amount ? [read(item, amount)] : [];
    }),
  );

function mostPriced(lists: readonly LineItem[][]): LineItem[] | undefined {
  const priced = (list: readonly LineItem[]): number => list.filter(isPriced).length;
  return lists.toReversed().sort((a, b) => priced(b) - priced(a))[0];
}

const isPriced = ({ quantity, unitPrice, amount }: LineItem): boolean =>
  quantity !== undefined && unitPrice !== undefined && isSame(quantity * unitPrice, amount);

/** A row with at least two of the words that head the columns of items. */
export function headsOf({ texts, figures }: Row): Head[] | undefined {
  if (figures.some(({ isMoney }) => isMoney)) return undefined;
  const heads = texts.map((text): Head => {
    const column = NUMBER.test(text.plain) ? undefined : COLUMN_NAMES.find((name) => COLUMNS[name].test(text.plain));
    return { x0: text.x0, x1: text.x1, y0: text.y0, y1: text.y1, ...(column && { column }) };
  });
  const columns = new Set(heads.map(({ column }) => column));
  return (columns.has('amount') || columns.has('unitPrice')) && columns.size > (columns.has(undefined) ? 2 : 1)
    ? heads
    : undefined;
}

const says = ({ plain }: Text): boolean => /\p{L}{2}/u.test(plain);

/** Rows with the words of a sum; shipping and discounts may be among the items. */
const isSum = (row: Row): boolean =>
  row.figures.some(({ isMoney }) => isMoney) &&
  !isItem(row) &&
  row.texts.filter(says).some(({ plain }) => !['adjustment', undefined].includes(kindOf(plain)));

function itemRows(rows: readonly Row[]): ItemRow[] {
  const allHeads = rows.map(headsOf);
  const hasHeads = allHeads.some(Boolean);
  let heads: readonly Head[] = [];
  let isOpen = !hasHeads;
  const items: (ItemRow & { more: Row[] })[] = [];
  for (const [index, row] of rows.entries()) {
    const own = allHeads[index];
    const last = items.at(-1);
    if (own) [heads, isOpen] = [own, true];
    else if (isSum(row)) {
      if (!hasHeads && items.length > 0) break;
      isOpen = false;
    } else if (!isOpen) continue;
    else if (row.figures.some(({ isMoney }) => isMoney)) {
      if (row.texts.some(says)) items.push({ row, heads, more: [] });
    } else if (last && goesOn(last.more.at(-1) ?? last.row, row)) last.more.push(row);
  }
  return items;
}

/** Whether a line holds the rest of the description above it. */
const goesOn = (above: Row, row: Row): boolean =>
  row.page === above.page &&
  row.parts.length === 1 &&
  row.texts.some(says) &&
  row.y0 - above.y1 < MAX_LINE_GAP * heightOf(row) &&
  above.texts.some((text) => says(text) && Math.abs(text.x0 - row.x0) < TOLERANCE * heightOf(row));

/** How far two things are from standing in one column, whichever side it is aligned to. */
const distance = (a: Area, b: Area): number =>
  Math.min(Math.abs(a.x0 - b.x0), Math.abs(a.x1 - b.x1), Math.abs(a.x0 + a.x1 - b.x0 - b.x1) / 2);

/** The columns from left to right, and first of all the last amounts of the rows, which a narrow receipt doesn't align. */
function columnsOf(items: readonly ItemRow[]): Column[] {
  const last = new Map<number, Figure>();
  const columns: { lowest: Figure; amounts: Map<number, Figure> }[] = [];
  items.forEach(({ row }, index) => {
    for (const figure of row.figures.filter(({ isMoney }) => isMoney)) {
      last.set(index, figure);
      const column = columns.find(
        ({ lowest, amounts }) => !amounts.has(index) && distance(lowest, figure) < TOLERANCE * heightOf(figure),
      );
      if (column) column.lowest = figure;
      const { amounts } = column ?? { amounts: new Map<number, Figure>() };
      amounts.set(index, figure);
      if (!column) columns.push({ lowest: figure, amounts });
    }
  });
  return [last, ...columns.sort((a, b) => a.lowest.x1 - b.lowest.x1).map(({ amounts }) => amounts)];
}

const headOf = (area: Area, { heads }: ItemRow): ColumnName | undefined =>
  heads.toSorted((a, b) => distance(a, area) - distance(b, area))[0]?.column;

/** “6”, also in “6 pcs”, “x6” and “6x”. */
const COUNT = /^[x×]?(\d{1,6}(?:[.,]\d{1,3})?)[x×]?$/;

interface Factor extends Area {
  value: number;
  words: readonly Word[];
}

function read(item: ItemRow, amount: Figure): LineItem {
  const { row, more } = item;
  const figures = row.figures.filter((figure) => figure !== amount);
  const known = new Set(row.figures.flatMap(({ words }) => words));
  const counts = row.words.flatMap((word): Factor[] => {
    const number = known.has(word) ? undefined : COUNT.exec(word.text)?.[1];
    // “2.000” are two or two thousand: the amount tells.
    const readings = new Set([number?.replace(',', '.'), number?.replace(/[.,](?=\d{3}$)/, '').replace(',', '.')]);
    return number ? Array.from(readings, (reading) => ({ ...word, value: Number(reading), words: [word] })) : [];
  });
  const below = (column: ColumnName, factors: readonly Factor[]): Factor | undefined =>
    factors.find((factor) => factor.x1 < amount.x0 && headOf(factor, item) === column);
  const [quantity, unitPrice] = factorsOf(amount, figures, counts, item) ?? [
    below('quantity', [...figures, ...counts]),
    below('unitPrice', figures),
  ];
  const used = new Set([quantity, unitPrice, amount].flatMap((factor) => factor?.words ?? []));
  return {
    description: [describe(item, used), ...more.map(({ words }) => joinWords(words))].join(' '),
    ...(quantity && { quantity: quantity.value }),
    ...(unitPrice && { unitPrice: unitPrice.value }),
    amount: amount.value,
  };
}

/** A count and a price that make the amount; the price stands behind, or has a currency. */
function factorsOf(
  amount: Figure,
  figures: readonly Figure[],
  counts: readonly Factor[],
  item: ItemRow,
): [Factor, Factor] | undefined {
  if (amount.value === 0) return undefined;
  const prices = [...figures.filter(({ isMoney }) => !isMoney), ...figures.filter(({ isMoney }) => isMoney)].reverse();
  const quantities = [...counts, ...figures].reverse();
  for (const price of prices) {
    const fitting = quantities.filter((count) => count !== price && isSame(count.value * price.value, amount.value));
    const quantity = fitting.find((count) => headOf(count, item) === 'quantity') ?? fitting[0];
    if (quantity) return [quantity, price];
  }
  return undefined;
}

function describe(item: ItemRow, used: ReadonlySet<Word>): string {
  const texts = item.row.parts.filter(says);
  const named = texts.filter((text) => headOf(text, item) === 'description');
  const words = (named.length > 0 ? named : texts).flatMap((text) => text.words);
  // Within a sentence they belong to it.
  const isOwn = (word: Word): boolean => !used.has(word) && !/^[x×]$/.test(word.text);
  return joinWords(words.slice(words.findIndex(isOwn), words.findLastIndex(isOwn) + 1));
}
