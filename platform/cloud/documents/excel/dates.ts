import type { CellValue } from './values';

const DAY = 86_400_000;
/** Excel counts days from here. */
const FIRST_DAY = Date.UTC(1899, 11, 30);
const DATE = /^(?<first>\d{1,4})(?<sign>[./-])(?<second>\d{1,2})\k<sign>(?<third>\d{4}|\d\d)$/;
const TIME = /^(?<hour>[01]?\d|2[0-3]):(?<minute>[0-5]\d)(?<half>\s?[AaPp][Mm])?$/;
/** A column with fewer may have them by chance. */
const LEAST = 2;

/** Days and hours of cells below each other, if all of them can only be read in one way: then one can sort and subtract them. */
export function datesIn<Cell extends { text: string }>(cells: readonly Cell[]): Map<Cell, CellValue> {
  const withDigits = cells.filter(({ text }) => /\d/.test(text));
  const dates = withDigits.map(({ text }) => Object.values(DATE.exec(text)?.groups ?? {}));
  // One order is left if a number is too large for a month, or the sign says it.
  const orders = ['dmy', 'mdy', 'ymd'].filter((order) => dates.every((parts) => dayOf(parts, order) !== undefined));
  const hasPoints = dates.every(([, sign]) => sign === '.');
  const [order, ...others] = hasPoints ? orders.filter((each) => each !== 'mdy') : orders;
  const found = withDigits.map(({ text }, at) => {
    const parts = dates[at] ?? [];
    return order && others.length === 0 ? dateIn(parts, order) : timeIn(text);
  });
  const isWhole = found.length >= LEAST && found.every((value) => value !== undefined);
  return new Map(isWhole ? withDigits.map((cell, at) => [cell, found[at] as CellValue]) : []);
}

function dayOf([first = '', , second = '', third = '']: readonly string[], order: string): number | undefined {
  const parts = { [order[0] ?? '']: first, [order[1] ?? '']: second, [order[2] ?? '']: third };
  const { d = '', m = '', y = '' } = parts;
  const year = y.length === 4 ? Number(y) : Number(y) + 2000;
  const day = new Date(Date.UTC(year, Number(m) - 1, Number(d)));
  // Who was born in ’62 isn’t yet to come.
  const isClear = y.length === 4 ? year > 1900 : order !== 'ymd' && year < 2040;
  const isReal = d.length < 3 && day.getUTCDate() === Number(d) && day.getUTCMonth() === Number(m) - 1;
  return isClear && isReal ? (day.getTime() - FIRST_DAY) / DAY : undefined;
}

function dateIn(parts: readonly string[], order: string): CellValue | undefined {
  const [first = '', sign = '', second = '', third = ''] = parts;
  const value = dayOf(parts, order);
  const written = [first, second, third].map((part, at) => (order[at] ?? '').repeat(part.length));
  return value === undefined ? undefined : { value, format: written.join(`\\${sign}`) };
}

function timeIn(text: string): CellValue | undefined {
  const { hour = '', minute = '', half = '' } = TIME.exec(text)?.groups ?? {};
  if (!hour || (half && (Number(hour) > 12 || hour === '0'))) return undefined;
  const hours = half ? (Number(hour) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hour);
  return { value: (60 * hours + Number(minute)) / 1440, format: `${'h'.repeat(hour.length)}:mm${half && ' AM/PM'}` };
}
