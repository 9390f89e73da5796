import { overlapAcross } from '../area';
import { datesIn } from './dates';
import type { Order } from './dates';
import { CODES, DATES, TITLE } from './labels';
import { labelled } from './places';
import { isEntry } from './rows';
import type { Row } from './rows';

interface InvoiceDates {
  invoiceDate?: string | undefined;
  dueDate?: string | undefined;
}

/** Before a date that needs no label stand the paper’s name with its number, a town and its comma, or “the”. */
const NAMES = [TITLE, ...CODES.invoiceNumber].map(({ source }) => source).join('|');
const ALONE = new RegExp(`^(?<title>(?:${NAMES})(?:.*?\\d\\S*)? (?:\\W )?)?(?:[^,:]+, )?(?:\\S{2,3} ){0,2}$`, 'u');
/** They lead to other dates: of a delivery, an order, a payment or a journey, or to the end of a time. */
const OTHERS =
  /liefer|leistung|deliver|order|bestel|livraison|command|consegn|ordin|entreg|pedido|sprzeda|dostaw|lever|jusqu|\b(?:bis|until|by|entro|avant|antes|hasta|tot|senast)\b|arriv|depart|check.?(?:in|out)|anreise|abreise|ankunft|aufenthalt|llegada|salida|aankomst|vertrek|ankomst|avresa|partenza|[-–]$/;

/** `plain` is all that the document says. Where “4/3/2026” may mean two dates, it means none. */
export function readDates(rows: readonly Row[], plain: string, currency: string | undefined): InvoiceDates {
  const known = datesIn(plain).find(({ order }) => order)?.order ?? usualOrder(plain, currency);
  const read = (known ? [known] : (['dayFirst', 'monthFirst'] as const)).map((order) => readBy(rows, order));
  // Nobody has to pay before the invoice is written.
  const possible = read.filter(({ invoiceDate, dueDate }) => !invoiceDate || !dueDate || invoiceDate <= dueDate);
  const [dates = {}, other = dates] = possible.length > 0 ? possible : read;
  return {
    ...(dates.invoiceDate === other.invoiceDate && { invoiceDate: dates.invoiceDate }),
    ...(dates.dueDate === other.dueDate && { dueDate: dates.dueDate }),
  };
}

function readBy(rows: readonly Row[], order: Order): InvoiceDates {
  const dateOf = (labels: readonly RegExp[]): string | undefined =>
    labelled(rows, labels).flatMap(({ text }) => datesIn(text, order)[0]?.date ?? [])[0];
  const dueDate = dateOf(DATES.dueDate);
  const alone = rows.flatMap((row, index) =>
    (isEntry(row) ? [] : row.pieces).flatMap((piece, at) => {
      const above = rows[index - 1]?.pieces.filter((other) => overlapAcross(other, piece) > 0) ?? [];
      const beside = [row.pieces[at - 1], ...above].map((other) => other?.plain ?? '');
      return datesIn(piece.text, order).flatMap(({ from, date }) => {
        const match = ALONE.exec(piece.plain.slice(0, from));
        return match && date !== dueDate && ![match[0], ...(from === 0 ? beside : [])].some((text) => OTHERS.test(text))
          ? [{ date, isTitled: !!match.groups?.['title'] }]
          : [];
      });
    }),
  );
  const titled = alone.filter(({ isTitled }) => isTitled);
  const [only, ...others] = new Set((titled.length > 0 ? titled : alone).map(({ date }) => date));
  return { invoiceDate: dateOf(DATES.invoiceDate) ?? (others.length === 0 ? only : undefined), dueDate };
}

/** Only Americans begin with the month, who pay no VAT; of Canadians nobody knows. */
function usualOrder(plain: string, currency = 'CAD'): Order | undefined {
  if (/\b(?:vat|t\.?v\.?a|iva|btw|mwst|moms|mva)\b/.test(plain)) return 'dayFirst';
  return currency === 'USD' ? 'monthFirst' : currency === 'CAD' ? undefined : 'dayFirst';
}
