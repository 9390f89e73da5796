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
  /** Of a table, one of whose columns counts: no sign parts thousands there and decimals beside it. */
  hasCounts?: boolean;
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

/** “5 000.00”: in a cell of its own, these blanks part thousands. */
const WITH_BLANKS = /^\D*\d{1,3}(?: \d{3})+[.,]\d{1,2}(?!\d)/;
/** “G 1.000,00”, “14 hrs”, “64,000*” and “64,000 (2)”. */
const WITH_SIGNS =
  /^(?<before>\p{Lu}{1,2} (?=.*[.,]\d))?(?<number>.*\d)(?<after> ?(?:[*†‡]+|\(\p{Ll}\)|(?<=[.,]\d\d\d? )\(\d\))| (?![ap]m)\p{L}{1,5}[.²³]?)?$/u;

/** Where it has a `unit`, even if that is empty, only its column tells whether it is a number. */
function readCell(text: string, decimalSign: DecimalSign | undefined): (WrittenNumber & { unit?: string }) | undefined {
  const plain = readNumber(text, decimalSign);
  if (plain) return plain;
  const own = WITH_BLANKS.test(text) ? text.replace(/(?<=\d) (?=\d{3})/g, '\u00A0') : text;
  const whole = readNumber(own, decimalSign);
  if (whole) return { ...whole, unit: '' };
  const { before = '', number = '', after = '' } = WITH_SIGNS.exec(own)?.groups ?? {};
  const found = readNumber(number, decimalSign);
  const unit = after.replace(/\(.*|[^\p{L}]/gu, '');
  return found && { ...found, before: before + found.before, after: found.after + after, unit };
}

/** Thousands, if hundreds stand above or below them: what is measured to three places has these everywhere. */
const [THOUSANDS, HUNDREDS] = [/^\D*[1-9]\d{0,2}([.,])\d{3}(?:\1\d{3})*\D*$/, /^[1-9]\d\d$/];
const LEAST_COUNTS = 4;

/** Whether a column counts, whatever its document parts decimals by. */
export function isCounted(cells: readonly { text: string }[]): boolean {
  const [thousands, hundreds] = [THOUSANDS, HUNDREDS].map((form) => cells.filter(({ text }) => form.test(text)).length);
  return !!thousands && !!hundreds && thousands + hundreds >= LEAST_COUNTS && !hasDecimals(cells);
}

const hasDecimals = (cells: readonly { text: string }[]): boolean =>
  cells.some(({ text }) => /\d[.,]\d/.test(text) && !THOUSANDS.test(text));

/** What one would calculate with, of cells below each other: no references, and no notes in parentheses. */
export function numbersIn<Cell extends { text: string }>(
  cells: readonly Cell[],
  { decimalSign, isAccount, hasCounts = isCounted(cells) }: Notation,
): Map<Cell, WrittenNumber> {
  const areCounts = hasCounts && !hasDecimals(cells);
  const isCode = cells.filter(({ text }) => /^0\d+$/.test(text)).length > CODES * cells.length;
  const read = new Map(
    cells.flatMap((cell) => {
      const isReference = REFERENCE.test(cell.text) || (isCode && /^\d+$/.test(cell.text));
      const sign = areCounts ? (cell.text.includes('.') ? ',' : '.') : decimalSign;
      const number = isReference ? undefined : readCell(cell.text, sign);
      return number ? [[cell, number] as const] : [];
    }),
  );
  // A word beside numbers is a unit where the whole column has such.
  const units = [...read.values()].flatMap(({ unit }) => unit || []);
  const isFigure = ({ text }: Cell): boolean => countOf(text, /\d/g) >= Math.max(1, countOf(text, /\p{L}/gu));
  const isWhole =
    units.length !== 1 && !units.some(isMonth) && cells.every((cell) => read.has(cell) || !isFigure(cell));
  const found = [...read].filter(([, { unit }]) => unit === undefined || isWhole);
  // “- 8 %” may be the end of a sentence, and “(8 %)” a note.
  const isPlain = ({ text }: Cell): boolean => !/^\D*\([^)\d]*\d|^[-–−] |[CD]R$/i.test(text);
  const isShare = ({ text }: Cell): boolean => text.includes('%');
  const plain = new Set(found.filter(([cell]) => isPlain(cell)).map(([cell]) => isShare(cell)));
  return new Map(
    found.flatMap(([cell, number]) => {
      if (isPlain(cell)) return [[cell, number]];
      const hasPlain = plain.has(isShare(cell));
      if (/[CD]R$/i.test(cell.text)) {
        // A statement marks debts, or else what goes the other way than the rest.
        const isDebt = hasPlain || /dr$/i.test(cell.text);
        return [[cell, isDebt ? { ...number, value: -number.value } : number]];
      }
      const isNegative = (isAccount || !cell.text.includes('(')) && (hasPlain || !/^\D*\d+\D*$|%/.test(cell.text));
      return isNegative ? [[cell, number]] : [];
    }),
  );
}

const countOf = (text: string, sign: RegExp): number => text.match(sign)?.length ?? 0;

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
