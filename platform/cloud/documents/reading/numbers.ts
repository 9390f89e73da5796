/** What parts the whole from its fraction, in the country where a document was written. */
export type DecimalSign = '.' | ',';

export interface ReadNumber {
  value: number;
  decimals: number;
  /** With a sign between the thousands. */
  isGrouped: boolean;
  /** In parentheses. */
  isEnclosed: boolean;
  /** With a plus. */
  isSigned: boolean;
  /** The plus or minus follows the digits. */
  isSignedBehind: boolean;
  before: string;
  /** A currency or “%”, as written. */
  after: string;
}

const SIGNS = '[€$£¥₹]';
const CODES = 'EUR|USD|GBP|CHF|SEK|NOK|DKK|PLN|CZK|HUF|INR|JPY|CAD|AUD';
const CURRENCY = `(?:${SIGNS}|(?:${CODES}|TRY|TL|zł|Kč|Ft|Bs\\.?|Rs\\.?|kr\\.?)(?![A-Za-z]))`;
export const CURRENCY_SIGN = new RegExp(`^${CURRENCY}$`);
/** A word with the sign of a currency, or its code alone. */
export const WITH_CURRENCY = new RegExp(`${SIGNS}|^(?:${CODES})$`);
const MINUS = '[-−–]';
/** One sign parts all thousands; a usual blank parts two numbers. */
const formOf = (decimalSign: string, groupSigns: string): RegExp => {
  const body = `(?<whole>\\d{1,3}(?<group>[${groupSigns}'’′\\u00A0])\\d{3}(?:\\k<group>\\d{3})*|\\d+)(?:\\${decimalSign}(?<fraction>\\d+))?`;
  return new RegExp(
    `^(?:(?<outside>${CURRENCY})\\s?(?=\\())?(?<open>\\(|${MINUS}|\\+)?\\s?(?<inside>${CURRENCY})?\\s?(?<minus>${MINUS})?${body}\\s?(?<after>%|${CURRENCY})?(?<close>\\)|${MINUS}|\\+)?$`,
  );
};
const FORMS = { '.': formOf('.', ','), ',': formOf(',', '.') };
/** More digits than a spreadsheet or a computer keeps; it is a reference. */
const MAX_DIGITS = 15;

/** Reads only what can be nothing but an amount: no dates, no references with leading zeros. */
export function readNumber(text: string, decimalSign: DecimalSign): ReadNumber | undefined {
  const parts = FORMS[decimalSign].exec(text.trim())?.groups;
  if (!parts) return undefined;
  const { outside = '', open, inside = '', minus, whole = '', fraction = '', after = '', close } = parts;
  const digits = whole.replace(/\D/g, '');
  if (/^0\d/.test(digits) || digits.length + fraction.length > MAX_DIGITS) return undefined;
  // “12)” counts a list, and “18+” means more than that.
  if ((open === '(') !== (close === ')') || (close === '+' && !fraction)) return undefined;
  const size = Number(`${digits}.${fraction}`);
  return {
    value: (open && open !== '+') || minus || (close && close !== '+') ? -size : size,
    decimals: fraction.length,
    isGrouped: digits.length < whole.length,
    isEnclosed: open === '(',
    isSigned: open === '+' || close === '+',
    isSignedBehind: !!close && close !== ')',
    before: outside || inside,
    after,
  };
}

/** By the amounts that can only be read in one way, such as “12,50”; dates have more parts. */
export function decimalSignOf(texts: readonly string[]): DecimalSign {
  const text = texts.join('\n');
  const count = (form: RegExp): number => text.match(form)?.length ?? 0;
  const commas = count(/(?<![\d.,])\d+(?:\.\d{3})*,\d{1,2}(?![\d.,])/g);
  return commas > count(/(?<![\d.,])\d+(?:,\d{3})*\.\d{1,2}(?![\d.,])/g) ? ',' : '.';
}
