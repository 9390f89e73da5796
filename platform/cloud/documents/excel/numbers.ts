import { CURRENCY_SIGN, decimalSignOf, readNumber } from '../reading/numbers';
import type { DecimalSign, WrittenNumber } from '../reading/numbers';
import { dayOrderOf } from './dates';
import type { DayOrder } from './dates';

/** How a document writes its numbers and days. */
export interface Notation {
  decimalSign: DecimalSign | undefined;
  /** In accounts an amount in parentheses is negative; elsewhere it is a note, or an error of measurement. */
  isAccount: boolean;
  dayOrder: DayOrder | undefined;
}

/** What Excel would shorten, and phone numbers. */
const REFERENCE = /^(?:\D?\d{12,}\D?|\+\d{7,})$/;

/** The share of numbers that begin with a zero in a column of references; a single one may be the column's name. */
const CODES = 0.05;

export function notationOf(texts: readonly string[]): Notation {
  const decimalSign = decimalSignOf(texts);
  const isAmount = (text: string): boolean => CURRENCY_SIGN.test(text) || /\p{Sc}|^\(\d+[^\d)]\d{3}\b/u.test(text);
  return { decimalSign, isAccount: texts.some(isAmount), dayOrder: dayOrderOf(texts) };
}

/** What one would calculate with, of cells below each other: no references, and no notes in parentheses. */
export function numbersIn<Cell extends { text: string }>(
  cells: readonly Cell[],
  { decimalSign, isAccount }: Notation,
): Map<Cell, WrittenNumber> {
  const isCode = cells.filter(({ text }) => /^0\d+$/.test(text)).length > CODES * cells.length;
  const found = cells.flatMap((cell) => {
    const isReference = REFERENCE.test(cell.text) || (isCode && /^\d+$/.test(cell.text));
    const number = isReference ? undefined : readNumber(cell.text, decimalSign);
    return number ? [[cell, number] as const] : [];
  });
  const isPlain = ({ text }: Cell): boolean => !/\(|[CD]R$/i.test(text);
  const hasPlain = found.some(([cell]) => isPlain(cell));
  const numbers = found.flatMap(([cell, number]) => {
    if (isPlain(cell)) return [[cell, number] as const];
    if (cell.text.includes('('))
      return isAccount && (hasPlain || !/^\(\d+\)$/.test(cell.text)) ? [[cell, number] as const] : [];
    // A statement marks debts, or else what goes the other way than the rest.
    const isDebt = hasPlain || /dr$/i.test(cell.text);
    return [[cell, isDebt ? { ...number, value: -number.value } : number] as const];
  });
  return new Map(numbers);
}

/** The cell format that shows a number as the document does; a blank between thousands may be part of a reference. */
export function formatOf({ value, decimals, whole, before, after }: WrittenNumber): string | undefined {
  const isReference = decimals === 0 && /\s/.test(whole);
  const places = /^\d+$/.test(whole) ? '0' : isReference ? whole.replace(/\d/g, '#').replace(/\s/g, '\\ ') : '#,##0';
  const digits = places + (decimals > 0 ? `.${'0'.repeat(decimals)}` : '');
  if (digits === '0' && !before && !after) return undefined;
  const quoted = (text: string): string => text.replace(/[^%]+/g, '"$&"');
  const written = quoted(before) + digits + quoted(after);
  const unsigned =
    quoted(before.replace(/[-−–+(]\s?/, '')) + digits + quoted(after.replace(/\s?(?:[-−–+)]|[CD]R)$/i, ''));
  if (value < 0) return `${unsigned};${written}`;
  return written === unsigned ? written : `${written};-${unsigned}`;
}
