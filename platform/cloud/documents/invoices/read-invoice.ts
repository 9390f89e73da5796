import { ibanIn, IBAN_FORM } from '../personal-data/iban';
import type { PageContent } from '../reading/page-content';
import { currencyOf } from './currency';
import { datesIn } from './dates';
import { readDates } from './invoice-dates';
import { CODES, TITLE, plainWords } from './labels';
import { headsOf, lineItems } from './line-items';
import type { LineItem } from './line-items';
import { firstOf, labelled, placesOf } from './places';
import { rowsOf } from './rows';
import { readSums } from './sums';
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

type Page = Pick<PageContent, 'words'> & { upright: Pick<PageContent['upright'], 'height'> };

/**
 * Reads an invoice or a receipt by its labels and sums; what it doesn't say, or not in a known way, is left out.
 * Undefined for any other document: sums and numbers stand in many of them.
 */
export function readInvoice(pages: readonly Page[]): Invoice | undefined {
  const rows = rowsOf(pages.map((page) => page.words));
  const places = placesOf(rows);
  const isNamed = places.some((place) => place.text.split(' ').length <= MAX_TITLE && TITLE.test(place.plain));
  if (!isNamed && pages.length > 1) return undefined;
  // The heads of the items name what stands in their columns, not on the whole paper.
  const named = placesOf(rows.filter((row) => !headsOf(row)));
  // Conditions and details follow on later pages, and sometimes the date beside a signature.
  const first = named.filter(({ row }) => row.page === 0);
  const text = places.map((place) => place.text).join('\n');
  const signs = rows.flatMap(({ figures }) => figures.flatMap(({ currency }) => currency ?? []));
  const plain = plainWords(text);
  const currency = currencyOf(signs, text, plain);
  const dates = readDates(first, plain, currency);
  const codeOf = (labels: readonly RegExp[]): string | undefined =>
    firstOf(labelled(first, labels), ({ text: found, isBelow }) => {
      const rest = found.replace(ALSO, '');
      const [all = '', code = ''] = CODE.exec(rest) ?? [];
      // A number that belongs to a date or to an address is no code.
      const isOther = datesIn(rest).some(({ from }) => from < all.length) || (isBelow && all !== rest);
      return code && !isOther && !AMOUNT.test(code) ? code : undefined;
    });
  const invoiceNumber = codeOf(CODES.invoiceNumber);
  const sums = readSums(rows);
  const items = lineItems(rows, sums);
  const isReceipt = sums.total !== undefined && (sums.tax !== undefined || items.length > 0);
  const saysAny = invoiceNumber !== undefined || sums.total !== undefined || items.length > 0;
  if (!(isNamed ? saysAny : isReceipt)) return undefined;
  return {
    ...filled({
      vendor: vendorOf(
        places.filter(({ row }) => row.page === 0),
        pages[0]?.upright.height ?? 0,
      ),
      invoiceNumber: invoiceNumber ?? codeOf(CODES.ownNumber),
      invoiceDate: dates.invoiceDate ?? readDates(named, plain, currency).invoiceDate,
      dueDate: dates.dueDate,
      purchaseOrder: codeOf(CODES.purchaseOrder),
      currency,
      iban: Array.from(text.matchAll(IBAN_FORM)).flatMap(([form]) => ibanIn(form.replace(/\s+/g, ' ')) || [])[0],
    }),
    ...sums,
    lineItems: items,
  };
}

type Filled<T> = { [K in keyof T]?: Exclude<T[K], undefined> };

const filled = <T extends object>(fields: T): Filled<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Filled<T>;
