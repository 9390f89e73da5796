import { WITH_CURRENCY, decimalSignOf, readNumber } from '../reading/numbers';
import type { DecimalSign, ReadNumber } from '../reading/numbers';

/** How a document writes its numbers. */
export interface Notation {
  decimalSign: DecimalSign;
  /** In accounts an amount in parentheses is negative; elsewhere it is a note, or an error of measurement. */
  isAccount: boolean;
}

/** With more digits a whole number is a reference, and Excel would shorten it. */
const MAX_DIGITS = 11;

export function notationOf(texts: readonly string[]): Notation {
  const decimalSign = decimalSignOf(texts);
  const isAmount = (text: string): boolean => {
    const number = readNumber(text, decimalSign);
    return !!number?.isEnclosed && number.isGrouped;
  };
  return { decimalSign, isAccount: texts.some((text) => WITH_CURRENCY.test(text) || isAmount(text)) };
}

/** What one would calculate with: no references, and no notes in parentheses. */
export function numberIn(text: string, { decimalSign, isAccount }: Notation): ReadNumber | undefined {
  const number = readNumber(text, decimalSign);
  if (!number) return undefined;
  const isPlain = number.decimals === 0 && !number.isGrouped && !number.before && !number.after;
  if (isPlain && (number.isEnclosed || Math.abs(number.value) >= 10 ** MAX_DIGITS)) return undefined;
  return number.isEnclosed && !isAccount ? undefined : number;
}

/** The cell format that shows a number as the document does; a blank between thousands may be part of a reference. */
export function formatOf(number: ReadNumber, text: string): string | undefined {
  const { value, decimals, isGrouped, isEnclosed, isSigned, isSignedBehind, before, after } = number;
  if (decimals === 0 && !isGrouped && !before && !after && !isSigned && !isSignedBehind) return undefined;
  const hasBlanks = /\d\s\d/.test(text);
  const groups = Math.max(1, Math.floor(Math.log10(Math.abs(value) || 1) / 3));
  const whole = hasBlanks ? `#${'\\ ###'.repeat(groups - 1)}\\ ##0` : '#,##0';
  const digits = `${isGrouped ? whole : '0'}${decimals > 0 ? `.${'0'.repeat(decimals)}` : ''}`;
  const format = after === '%' ? `${digits}%` : `${before && `"${before}"`}${digits}${after && ` "${after}"`}`;
  if (isEnclosed) return `${format};(${format})`;
  const signed = (sign: string): string => (isSignedBehind ? format + sign : sign + format);
  return isSigned || isSignedBehind ? `${signed(isSigned ? '+' : '')};${signed('-')};${format}` : format;
}
