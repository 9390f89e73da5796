import { isMonth } from '../invoices/dates';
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

export function notationOf(texts: readonly string[]): Notation {
  const decimalSign = decimalSignOf(texts);
  const isAmount = (text: string): boolean => CURRENCY_SIGN.test(text) || /\p{Sc}|^\(\d+[^\d)]\d{3}\b/u.test(text);
  return { decimalSign, isAccount: texts.some(isAmount), dayOrder: dayOrderOf(texts) };
}

/** “14 hrs”, “64,000*” and “64,000 (b)”. */
const WITH_SIGNS = /^(?<number>.*\d)(?<after> ?(?:[*†‡]+|\(\p{Ll}\))| (?![ap]m)\p{L}{1,5}[.²³]?)$/u;

/** Where it has a `unit`, even if that is empty, only its column tells whether it is a number. */
function readCell(text: string, decimalSign: DecimalSign | undefined): (WrittenNumber & { unit?: string }) | undefined {
  const plain = readNumber(text, decimalSign);
  if (plain) return plain;
  const { number = '', after = '' } = WITH_SIGNS.exec(text)?.groups ?? {};
  const found = readNumber(number, decimalSign);
  return found && { ...found, after: found.after + after, unit: after.replace(/\(.*|[^\p{L}]/gu, '') };
}

/** Where several numbers look like “3.597” and “732”, and none has other decimals, they count: what is measured has “732.000”. */
const HUNDREDS = /^[1-9]\d\d$/;
const GROUPED = /^\D*[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})*\D*$/;
const LEAST_COUNTED = 4;
const OTHER: Readonly<Record<string, DecimalSign>> = { '.': ',', ',': '.' };

/** “(8 %)” and “(1)” are notes, and “- 8 %” may be the end of a sentence. */
const NOTE = /^\D*\(\D*(?:\d\D*|.*%.*)\)$/;
const UNCLEAR = /^\D*\([^)\d]*\d|^[-−–] /;
/** Credits and debts. */
const SIDE = /[CD]R$/i;

/** What one would calculate with, of cells below each other: no references, and no notes in parentheses. */
export function numbersIn<Cell extends { text: string }>(
  cells: readonly Cell[],
  { decimalSign, isAccount }: Notation,
): Map<Cell, WrittenNumber> {
  const signs = cells.flatMap(({ text }) => GROUPED.exec(text)?.[1] ?? []);
  const likely = decimalSign ?? signs[0];
  const grouped = signs.filter((own) => own === likely).length;
  const hundreds = cells.filter(({ text }) => HUNDREDS.test(text)).length;
  const isDoubtful = grouped > 0 && hundreds > 0;
  const hasDecimals = cells.some(({ text }) => /\d[.,]\d/.test(text) && !GROUPED.test(text));
  const areCounted = isDoubtful && !hasDecimals && grouped + hundreds >= LEAST_COUNTED;
  const sign = areCounted && likely ? OTHER[likely] : isDoubtful ? undefined : decimalSign;
  const read = new Map(
    cells.flatMap((cell) => {
      const number = REFERENCE.test(cell.text) ? undefined : readCell(cell.text, sign);
      return number ? [[cell, number] as const] : [];
    }),
  );
  // A word beside numbers is a unit where the whole column has such.
  const units = [...read.values()].flatMap(({ unit }) => unit || []);
  const isFigure = ({ text }: Cell): boolean => countOf(text, /\d/g) >= Math.max(1, countOf(text, /\p{L}/gu));
  const isWhole =
    units.length !== 1 && !units.some(isMonth) && cells.every((cell) => read.has(cell) || !isFigure(cell));
  const found = [...read].filter(([{ text }, { unit }]) => (unit === undefined || isWhole) && !NOTE.test(text));
  const hasClear = found.some(([{ text }]) => !UNCLEAR.test(text) && !SIDE.test(text));
  return new Map(
    found
      .filter(
        ([{ text }, { decimals }]) =>
          !UNCLEAR.test(text) || ((hasClear || decimals > 0) && (isAccount || !text.includes('('))),
      )
      .map(([cell, number]) => {
        // A statement marks debts, or else what goes the other way than the rest.
        const isTurned = SIDE.test(cell.text) && (hasClear || /dr$/i.test(cell.text));
        return [cell, isTurned ? { ...number, value: -number.value } : number];
      }),
  );
}

const countOf = (text: string, sign: RegExp): number => text.match(sign)?.length ?? 0;

/** The cell format that shows a number as the document does. */
export function formatOf({ value, decimals, whole, before, after }: WrittenNumber): string | undefined {
  const digits = (/^\d+$/.test(whole) ? '0' : '#,##0') + (decimals > 0 ? `.${'0'.repeat(decimals)}` : '');
  if (digits === '0' && !before && !after) return undefined;
  const quoted = (text: string): string => text.replace(/[^%]+/g, '"$&"');
  const written = quoted(before) + digits + quoted(after);
  const unsigned =
    quoted(before.replace(/[-−–+(]\s?/, '')) + digits + quoted(after.replace(/\s?(?:[-−–+)]|[CD]R)$/i, ''));
  if (value < 0) return `${unsigned};${written}`;
  return written === unsigned ? written : `${written};-${unsigned}`;
}
