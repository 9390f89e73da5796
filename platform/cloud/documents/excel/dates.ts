import type { CellValue } from './values';

/** Excel counts days from here. */
const FIRST_DAY = Date.UTC(1899, 11, 30);
const DATE = /^(\d{1,4})([./-])(\d{1,2})\2(\d{1,4})$/;
const TIME = /^([01]?\d|2[0-3]):([0-5]\d)(\s?[AaPp][Mm])?$/;
/** In which order a sign parts day, month and year; days beyond the twelfth tell it for the others. */
const ORDERS: Readonly<Record<string, string[]>> = { '.': ['dmy'], '/': ['dmy', 'mdy'], '-': ['ymd', 'dmy'] };

/** Days and hours of cells below each other, if all can be read in one way only: then one can sort and subtract them. */
export function datesIn<Cell extends { text: string }>(cells: readonly Cell[]): Map<Cell, CellValue> {
  const own = cells.filter(({ text }) => /\d/.test(text));
  const ways = [...new Set(Object.values(ORDERS).flat()), 'time'].flatMap((way) => {
    const values = own.flatMap(({ text }) => (way === 'time' ? timeIn(text) : dateIn(text, way)) ?? []);
    return values.length === own.length ? [values] : [];
  });
  const [values = [], ...others] = ways;
  return new Map(own.length > 1 && others.length === 0 ? values.map((value, at) => [own[at] as Cell, value]) : []);
}

function dateIn(text: string, order: string): CellValue | undefined {
  const [, first = '', sign = '', second = '', third = ''] = DATE.exec(text) ?? [];
  const parts = [first, second, third];
  const [year, month, day] = ['y', 'm', 'd'].map((part) => parts[order.indexOf(part)] ?? '') as [
    string,
    string,
    string,
  ];
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  const isReal = year.length === 4 && date.getUTCDate() === Number(day) && date.getUTCMonth() === Number(month) - 1;
  if (!isReal || !ORDERS[sign]?.includes(order) || Number(year) < 1901) return undefined;
  const format = parts.map((part, at) => (order[at] ?? '').repeat(part.length)).join(`\\${sign}`);
  return { value: (date.getTime() - FIRST_DAY) / 86_400_000, format };
}

function timeIn(text: string): CellValue | undefined {
  const [, hour = '', minute = '', half = ''] = TIME.exec(text) ?? [];
  if (!hour || (half && (Number(hour) > 12 || Number(hour) === 0))) return undefined;
  const hours = half ? (Number(hour) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hour);
  return { value: (60 * hours + Number(minute)) / 1440, format: `${'h'.repeat(hour.length)}:mm${half && ' AM/PM'}` };
}
