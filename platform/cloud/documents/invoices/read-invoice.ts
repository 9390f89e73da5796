import { ibanIn, IBAN_FORM } from '../personal-data/iban';
import type { DocumentTree } from '../reading/document-tree';
import { currencyOf } from './currency';
import { datesIn } from './dates';
import { readDates } from './invoice-dates';
import { CODES, TITLE, kindOf, plainWords } from './labels';
import { headsOf, isItem, itemLists, lineItems } from './line-items';
import type { LineItem } from './line-items';
import { labelled } from './places';
import { rowsOf } from './rows';
import { readSums, sumOf } from './sums';
import type { Sums } from './sums';
import { vendorOf } from './vendor';

export interface Invoice extends Sums {
  vendor?: string;
  invoiceNumber?: string;
  /** Like “2026-03-14”, as the due date. */
  invoiceDate?: string;
  dueDate?: string;
  purchaseOrder?: string;
  /** Three letters. */
  currency?: string;
  iban?: string;
  lineItems: LineItem[];
}

/** What a label may share with the date: “No./Date: 4711 / 14.03.2026”. */
const ALSO = /^[\s/]*(?:date|datum|data|fecha)\b/i;
const CODE = /^[\s:#.°º-]*(\d{2,}(?: \d{2,})+|(?:[A-Z]{1,4}[ -])?(?=\w[\w/.-]*\d|\d)\w[\w/.-]*)(?=[\s,;)]|$)/;
/** In words: the name of the paper may stand with its number and date. */
const MAX_TITLE = 8;
const AMOUNT = /^[\d.,]*[.,]\d\d$/;

/**
 * Reads an invoice or a receipt by its labels and sums; what it doesn't say, or not in a known way, is left out.
 * Undefined for any other document: sums and numbers stand in many of them.
 */
export function readInvoice(tree: DocumentTree): Invoice | undefined {
  const rows = rowsOf(tree).filter(({ pieces }) => !pieces.some(({ plain }) => kindOf(plain) === 'carried'));
  const pieces = rows.flatMap((row) => row.pieces);
  const isNamed = pieces.some((piece) => piece.text.split(' ').length <= MAX_TITLE && TITLE.test(piece.plain));
  if (!isNamed && tree.pages.length > 1) return undefined;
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
      const rest = found.replace(ALSO, '');
      const [all = '', code = ''] = CODE.exec(rest) ?? [];
      // A number that belongs to a date or to an address is no code.
      const isOther = datesIn(rest).some(({ from }) => from < all.length) || (isBelow && all !== rest);
      return code && !isOther && !AMOUNT.test(code) ? [code] : [];
    })[0];
  const invoiceNumber = codeOf(CODES.invoiceNumber);
  const lists = itemLists(rows);
  const sums = readSums(
    rows.filter((row) => !isItem(row)),
    lists.map((list) => sumOf(list.map(({ amount }) => amount))),
  );
  const items = lineItems(lists, sums);
  const isReceipt = sums.total !== undefined && (sums.tax !== undefined || items.length > 0);
  const saysAny = invoiceNumber !== undefined || sums.total !== undefined || items.length > 0;
  if (!(isNamed ? saysAny : isReceipt)) return undefined;
  const fields = {
    vendor: vendorOf(rows, tree.pages[0]?.content.upright.height ?? 0),
    invoiceNumber: invoiceNumber ?? codeOf(CODES.ownNumber),
    invoiceDate: dates.invoiceDate ?? readDates(named, plain, currency).invoiceDate,
    dueDate: dates.dueDate,
    purchaseOrder: codeOf(CODES.purchaseOrder),
    currency,
    iban: Array.from(text.matchAll(IBAN_FORM)).flatMap(([form]) => ibanIn(form.replace(/\s+/g, ' ')) || [])[0],
    ...sums,
  };
  const known = Object.entries(fields).filter(([, value]) => value !== undefined);
  return { ...Object.fromEntries(known), lineItems: items };
}
