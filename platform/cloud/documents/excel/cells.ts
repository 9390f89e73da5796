import type { CellObject } from 'write-excel-file/node';
import { textOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { decimalSignOf, readNumber } from '../reading/numbers';
import type { DecimalSign, ReadNumber } from '../reading/numbers';

/** How a document writes its numbers. */
export interface Notation {
  decimalSign: DecimalSign;
  /** In accounts an amount in parentheses is negative; elsewhere it is a note, or an error of measurement. */
  isAccount: boolean;
}

export const notationOf = (texts: readonly string[]): Notation => ({
  decimalSign: decimalSignOf(texts),
  isAccount: texts.some((text) => CURRENCY.test(text)),
});

const CURRENCY = /[€$£¥₹]|^(?:EUR|USD|GBP|CHF|SEK|NOK|DKK|PLN|CZK|HUF|INR|JPY|CAD|AUD)$/;

/** With more digits a whole number is a reference, and Excel would shorten it. */
const MAX_DIGITS = 11;

export function cellOf(words: readonly Word[], notation: Notation): CellObject | null {
  const text = textOf(words);
  if (!text) return null;
  const style = words.every((word) => word.font.bold) ? { fontWeight: 'bold' as const } : {};
  const number = numberIn(text, notation);
  if (!number) return { value: text, type: String, ...style };
  const value = number.after === '%' ? Number((number.value / 100).toPrecision(15)) : number.value;
  return { value, type: Number, ...formatOf(number), ...style };
}

export function numberIn(text: string, { decimalSign, isAccount }: Notation): ReadNumber | undefined {
  const number = readNumber(text, decimalSign);
  if (!number) return undefined;
  const isPlain = number.decimals === 0 && !number.isGrouped && !number.before && !number.after;
  if (isPlain && (number.isEnclosed || Math.abs(number.value) >= 10 ** MAX_DIGITS)) return undefined;
  return number.isEnclosed && !isAccount ? undefined : number;
}

/** The cell format that shows a number as the document does. */
function formatOf({ decimals, isGrouped, isEnclosed, before, after }: ReadNumber): { format?: string } {
  if (decimals === 0 && !isGrouped && !before && !after) return {};
  const digits = `${isGrouped ? '#,##0' : '0'}${decimals > 0 ? `.${'0'.repeat(decimals)}` : ''}`;
  const format = after === '%' ? `${digits}%` : `${before && `"${before}"`}${digits}${after && ` "${after}"`}`;
  return { format: isEnclosed ? `${format};(${format})` : format };
}
