import { ibanIn, IBAN_FORM } from '../personal-data/iban';
import type { DocumentTree } from '../reading/tree/document-tree';
import { readNumber } from '../reading/numbers';
import { currencyOf } from './currency';
import { datesIn } from './dates';
import { readDates } from './invoice-dates';
import { CODES, TITLE, plainWords } from './labels';
import { amountOf, checkedItems, headsOf, isItem, itemsIn } from './line-items';
import type { LineItem } from './line-items';
import { labelled } from './places';
import { rowsOf } from './rows';
import { readSums } from './sums';
import type { Sums } from './sums';
import { vendorOf } from './vendor';

export interface Invoice extends Sums {
  vendor: string | undefined;
  invoiceNumber: string | undefined;
  /** Like “2026-03-14”, as the due date. */
  invoiceDate: string | undefined;
  dueDate: string | undefined;
  purchaseOrder: string | undefined;
  /** Three letters. */
  currency: string | undefined;
  iban: string | undefined;
  lineItems: LineItem[];
}

/** Behind a label, which may share its place with the date: “No./Date: 4711 / 14.03.2026”. */
const CODE =
  /^(?:[\s/]*(?:[Dd]at(?:e|um|a)|[Ff]echa)\b)?[\s:#.°º-]*(?:[Nn](?:[°º]|[or]\.) *)?(\d{2,}(?: \d{2,})+|(?:[A-Z]{1,4}[ -])?(?=\w[\w/.-]*\d|\d)\w[\w/.-]*)(?=[\s,;)]|$)/;
/** In words: the name of the paper may stand with its number and date. */
const MAX_TITLE = 8;

/**
 * Reads an invoice or a receipt by its labels and sums; what it doesn't say, or not in a known way, is left out.
 * Undefined for any other document: sums and numbers stand in many of them.
 */
export function readInvoice(tree: DocumentTree): Invoice | undefined {
  const rows = rowsOf(tree);
  const pieces = rows.flatMap((row) => row.pieces);
  const isNamed = rows.some(
    (row) =>
      row.amounts.length === 0 &&
      row.pieces.some(({ text, plain }) => text.split(' ').length <= MAX_TITLE && TITLE.test(plain)),
  );
  // The heads of the items name what stands in their columns, not on the whole paper.
  const named = rows.filter((row) => !headsOf(row));
  // Conditions and details follow on later pages, and sometimes the date beside a signature.
  const first = named.filter(({ page }) => page === 0);
  const text = pieces.map((piece) => piece.text).join('\n');
  const plain = plainWords(text);
  const signs = rows.flatMap(({ amounts }) => amounts.flatMap(({ currency }) => currency ?? []));
  const currency = currencyOf(signs, text, plain);
  const dates = readDates(first, plain, currency);
  const codeOf = (labels: readonly RegExp[]): string | undefined =>
    labelled(first, labels).flatMap(({ text: found, isBelow }) => {
      const [all = '', code = ''] = CODE.exec(found) ?? [];
      // A number that belongs to a date, an amount or an address is no code.
      const isOther = datesIn(found).some(({ from }) => from <= all.length - code.length) || (isBelow && all !== found);
      return code && !isOther && !readNumber(code, undefined)?.decimals ? [code] : [];
    })[0];
  const invoiceNumber = codeOf(CODES.invoiceNumber);
  const found = itemsIn(rows);
  const sums = readSums(
    rows.filter((row) => !isItem(row)),
    amountOf(found),
  );
  const items = checkedItems(found, sums);
  // A receipt may lack a name, but then it tells its number, its tax or what each thing costs.
  const isPriced = items.length > 0 && items.every(({ unitPrice }) => unitPrice !== undefined);
  const isReceipt = sums.total !== undefined && (isNamed || isPriced || (invoiceNumber ?? sums.tax) !== undefined);
  if (!isReceipt && !(isNamed && (invoiceNumber ?? items[0]))) return undefined;
  return {
    vendor: vendorOf(rows.filter(({ page }) => page === 0)),
    invoiceNumber,
    invoiceDate: dates.invoiceDate ?? readDates(named, plain, currency).invoiceDate,
    dueDate: dates.dueDate,
    purchaseOrder: codeOf(CODES.purchaseOrder),
    currency,
    iban: Array.from(text.matchAll(IBAN_FORM)).flatMap(([form]) => ibanIn(form.replace(/\s+/g, ' ')) || [])[0],
    ...sums,
    lineItems: items,
  };
}
