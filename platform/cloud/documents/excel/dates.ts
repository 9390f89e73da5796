import type { CellValue } from './cell-value';

/** Which of day and month stands first where a document writes 4/5/2026. */
export type DayOrder = 'dmy' | 'mdy';

/** Excel counts days from here. */
const FIRST_DAY = Date.UTC(1899, 11, 30);
/** “99” is a year of the last century, as if somebody had typed it into Excel. */
const LAST_CENTURY = 30;
const DATE = /^(\d{1,4})([./-])(\d{1,2})\2(\d{1,4})$/;
const TIME = /^([01]?\d|2[0-3]):([0-5]\d)(\s?[AaPp][Mm])?$/;

/** By the days beyond the twelfth. */
export function dayOrderOf(texts: readonly string[]): DayOrder | undefined {
  const found = texts.flatMap((text) => DATE.exec(text) ?? []).join(' ');
  const isFirst = /\b(?:1[3-9]|[23]\d)[/-]\d\d?[/-]/.test(found);
  const isSecond = /\b\d\d?[/-](?:1[3-9]|[23]\d)[/-]/.test(found);
  return isFirst === isSecond ? undefined : isFirst ? 'dmy' : 'mdy';
}

/** Days and hours, if all cells below each other hold such: then one can sort and subtract them. */
export function datesIn<Cell extends { text: string }>(
  cells: readonly Cell[],
  usual: DayOrder | undefined,
): Map<Cell, CellValue> {
  const order = dayOrderOf(cells.map(({ text }) => text)) ?? usual;
  const read = cells
    .filter(({ text }) => /\d/.test(text))
    .map((cell) => [cell, timeIn(cell.text) ?? dateIn(cell.text, order)] as const);
  // Above them may stand a number, such as that of a bus.
  const dates = read.slice(read.findIndex(([, value]) => value));
  const values = dates.flatMap(([cell, value]) => (value ? [[cell, value] as const] : []));
  return new Map(values.length === dates.length && (values.length > 1 || read.length === 1) ? values : []);
}

function dateIn(text: string, dayOrder: DayOrder | undefined): CellValue | undefined {
  const [, first = '', sign = '', second = '', third = ''] = DATE.exec(text) ?? [];
  const order = first.length === 4 ? 'ymd' : sign === '.' ? 'dmy' : (dayOrder ?? (sign === '-' ? 'dmy' : undefined));
  const parts = [first, second, third];
  const [year = '', month, day] = ['y', 'm', 'd'].map((part) => parts[order?.indexOf(part) ?? -1]);
  // “1.2.10” may be a chapter.
  const isShort = parts.every(({ length }) => length === 2);
  const century = isShort ? (Number(year) < LAST_CENTURY ? 2000 : 1900) : 0;
  const date = new Date(Date.UTC(century + Number(year), Number(month) - 1, Number(day)));
  const isReal = date.getUTCDate() === Number(day) && date.getUTCMonth() === Number(month) - 1;
  if (!order || !isReal || !(isShort || year.length === 4) || date.getUTCFullYear() < 1901) return undefined;
  const format = parts.map((part, at) => (order[at] ?? '').repeat(part.length)).join(`\\${sign}`);
  return { value: (date.getTime() - FIRST_DAY) / 86_400_000, format };
}

function timeIn(text: string): CellValue | undefined {
  const [, hour = '', minute = '', half = ''] = TIME.exec(text) ?? [];
  if (!hour || (half && (Number(hour) > 12 || Number(hour) === 0))) return undefined;
  const hours = half ? (Number(hour) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hour);
  return { value: (60 * hours + Number(minute)) / 1440, format: `${'h'.repeat(hour.length)}:mm${half && ' AM/PM'}` };
}
