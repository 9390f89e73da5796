import { datesIn } from './dates';
import { DATES } from './labels';
import { firstOf, labelled } from './places';
import type { Place } from './places';

interface InvoiceDates {
  invoiceDate: string | undefined;
  dueDate: string | undefined;
}

/** Before a date that needs no label stand a town or “the”, but no sentence. */
const MAX_WORDS = 2;

export function readDates(places: readonly Place[], plain: string, currency: string | undefined): InvoiceDates {
  const read = (isMonthFirst: boolean | undefined): InvoiceDates => {
    const dateOf = (labels: readonly RegExp[]): string | undefined =>
      firstOf(labelled(places, labels), ({ text }) => datesIn(text)[0]?.read(isMonthFirst));
    const dueDate = dateOf(DATES.dueDate);
    const alone = places.flatMap(({ text }) =>
      datesIn(text)
        .filter(({ from }) => text.slice(0, from).split(' ').length <= MAX_WORDS + 1)
        .map((date) => date.read(isMonthFirst)),
    );
    const [only, ...others] = new Set(alone.filter((date) => date !== dueDate));
    return { invoiceDate: dateOf(DATES.invoiceDate) ?? (others.length === 0 ? only : undefined), dueDate };
  };
  const certain = places.flatMap(({ text }) => datesIn(text)).find((date) => date.isMonthFirst !== undefined);
  const order = certain?.isMonthFirst ?? usualOrder(plain, currency);
  if (order !== undefined) return read(order);
  // Nobody has to pay before the invoice is written.
  const possible = [true, false]
    .map(read)
    .filter(({ invoiceDate, dueDate }) => invoiceDate && dueDate && invoiceDate <= dueDate);
  return possible.length === 1 && possible[0] ? possible[0] : read(undefined);
}

const ENGLISH = /\b(?:invoice|receipt|amount|due|thank you|the)\b/;

/** Whether “4/3/2026” begins with the month, as only Americans write it, who pay no VAT; of Canadians nobody knows. */
function usualOrder(plain: string, currency: string | undefined): boolean | undefined {
  if (!ENGLISH.test(plain) || /\bvat\b/.test(plain)) return false;
  return currency === undefined || currency === 'CAD' ? undefined : currency === 'USD';
}
