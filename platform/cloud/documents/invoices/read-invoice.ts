import { ibanIn, IBAN_FORM } from '../personal-data/iban';
import { documentBody } from '../reading/document-body';
import { linesOf } from '../reading/lines';
import { decimalSignOf } from '../reading/numbers';
import type { PageContent } from '../reading/page-content';
import { readAmounts } from './amounts';
import type { Amounts } from './amounts';
import { readDate, writesMonthFirst } from './dates';
import { CODES, DATES } from './labels';
import { lineItemsOf } from './line-items';
import type { LineItem } from './line-items';
import { labelled, placesOf } from './places';
import { vendorOf } from './vendor';

export interface Invoice extends Amounts {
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

const CODE = /^[\s:#]*((?:[A-Z]{1,4}[ -])?(?=\w[\w/.-]*\d|\d)\w[\w/.-]*)(?=[\s,;)]|$)/;
const CURRENCY = /[€$£¥₹]|(?<!\p{L})(?:EUR|USD|GBP|CHF|SEK|NOK|DKK|PLN|CZK|HUF|INR|JPY|CAD|AUD|Rs)(?!\p{L})/gu;
const SIGNS: Readonly<Record<string, string>> = { '€': 'EUR', $: 'USD', '£': 'GBP', '¥': 'JPY', '₹': 'INR', Rs: 'INR' };

/** Reads an invoice by its labels; what it doesn't say, or not in a known way, is left out. */
export function readInvoice(pages: readonly PageContent[]): Invoice {
  const places = placesOf(pages.map((page) => linesOf(page.words)));
  const text = places.map((place) => place.text).join('\n');
  const decimalSign = decimalSignOf([text]);
  const currency = currencyOf(text);
  const isMonthFirst = writesMonthFirst(text, currency === 'USD');
  const dateOf = (labels: readonly RegExp[]): string | undefined =>
    firstOf(labelled(places, labels), (found) => readDate(found.text, isMonthFirst));
  const codeOf = (labels: readonly RegExp[]): string | undefined =>
    firstOf(labelled(places, labels), ({ text: found }) => {
      const code = CODE.exec(found)?.[1];
      // A number that belongs to a date is no code.
      const isDate =
        readDate(found, isMonthFirst) !== undefined && !readDate(found.replace(code ?? '', ''), isMonthFirst);
      return isDate ? undefined : code;
    });
  const dueDate = dateOf(DATES.dueDate);
  return {
    ...filled({
      vendor: vendorOf(places, pages[0]?.upright.height ?? 0),
      invoiceNumber: codeOf(CODES.invoiceNumber),
      invoiceDate: dateOf(DATES.invoiceDate),
      dueDate,
      purchaseOrder: codeOf(CODES.purchaseOrder),
      currency,
      iban: Array.from(text.matchAll(IBAN_FORM)).flatMap(([form]) => ibanIn(form.replace(/\s+/g, ' ')) || [])[0],
    }),
    ...readAmounts(places, decimalSign),
    lineItems: documentBody(pages).body.flatMap(({ tables }) =>
      tables.flatMap((table) => lineItemsOf(table, decimalSign)),
    ),
  };
}

function firstOf<T, R>(items: readonly T[], read: (item: T) => R | undefined): R | undefined {
  for (const item of items) {
    const result = read(item);
    if (result !== undefined) return result;
  }
  return undefined;
}

/** The currency that is named most often. */
function currencyOf(text: string): string | undefined {
  const counts = new Map<string, number>();
  for (const [sign] of text.matchAll(CURRENCY)) {
    const code = SIGNS[sign] ?? sign;
    counts.set(code, (counts.get(code) ?? 0) + 1);
  }
  return [...counts].sort((a, b) => b[1] - a[1])[0]?.[0];
}

type Filled<T> = { [K in keyof T]?: Exclude<T[K], undefined> };

const filled = <T extends object>(fields: T): Filled<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Filled<T>;
