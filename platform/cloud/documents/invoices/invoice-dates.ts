import { datesIn } from './dates';
import { DATES, plainWords } from './labels';
import { labelled } from './places';
import type { Row } from './rows';

interface InvoiceDates {
  invoiceDate: string | undefined;
  dueDate: string | undefined;
}

/** Before a date that needs no label stand a town or “the”, but no sentence. */
const MAX_WORDS = 2;

export function readDates(rows: readonly Row[], text: string, currency: string | undefined): InvoiceDates {
  const found = rows.flatMap(({ pieces }) =>
    pieces.flatMap((piece) =>
      datesIn(piece.text).map((date) => ({
        ...date,
        isAlone: piece.text.slice(0, date.from).split(' ').length <= MAX_WORDS + 1,
      })),
    ),
  );
  const read = (isMonthFirst: boolean | undefined): InvoiceDates => {
    const dateOf = (labels: readonly RegExp[]): string | undefined =>
      labelled(rows, labels).flatMap((place) => datesIn(place.text)[0]?.read(isMonthFirst) ?? [])[0];
    const dueDate = dateOf(DATES.dueDate);
    const alone = found.filter(({ isAlone }) => isAlone).map((date) => date.read(isMonthFirst));
    const [only, ...others] = new Set(alone.filter((date) => date !== dueDate));
    return { invoiceDate: dateOf(DATES.invoiceDate) ?? (others.length === 0 ? only : undefined), dueDate };
  };
  const order =
    found.find((date) => date.isMonthFirst !== undefined)?.isMonthFirst ?? usualOrder(plainWords(text), currency);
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
