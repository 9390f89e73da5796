/** What parts the whole from its fraction, in the country where a document was written. */
export type DecimalSign = '.' | ',';

export interface ReadNumber {
  value: number;
  decimals: number;
  /** With a sign between the thousands. */
  isGrouped: boolean;
  /** In parentheses. */
  isEnclosed: boolean;
  before: string;
  /** A currency or “%”, as written. */
  after: string;
}

const SIGNS = '[€$£¥₹]';
const CODES = 'EUR|USD|GBP|CHF|SEK|NOK|DKK|PLN|CZK|HUF|INR|JPY|CAD|AUD';
const CURRENCY = `(?:${SIGNS}|(?:${CODES}|Rs\\.?|kr\\.?)(?![A-Za-z]))`;
export const CURRENCY_SIGN = new RegExp(`^${CURRENCY}$`);
/** A word with the sign of a currency, or its code alone. */
export const WITH_CURRENCY = new RegExp(`${SIGNS}|^(?:${CODES})$`);
const MINUS = '[-−–]';
const BODY = {
  '.': `(\\d{1,3}(?:[,'’\\s]\\d{3})+|\\d+)(?:\\.(\\d+))?`,
  ',': `(\\d{1,3}(?:[.'’\\s]\\d{3})+|\\d+)(?:,(\\d+))?`,
};
const formOf = (body: string): RegExp =>
  new RegExp(
    `^(?:(${CURRENCY})\\s?(?=\\())?(\\(|${MINUS})?\\s?(${CURRENCY})?\\s?(${MINUS})?${body}\\s?(%|${CURRENCY})?(\\)|${MINUS})?$`,
  );
const FORMS = { '.': formOf(BODY['.']), ',': formOf(BODY[',']) };
/** More digits than a spreadsheet or a computer keeps; it is a reference. */
const MAX_DIGITS = 15;

/** Reads only what can be nothing but an amount: no dates, no references with leading zeros. */
export function readNumber(text: string, decimalSign: DecimalSign): ReadNumber | undefined {
  const match = FORMS[decimalSign].exec(text.trim());
  if (!match) return undefined;
  const [, outside = '', open, inside = '', minus, whole = '', fraction = '', after = '', close] = match;
  const digits = whole.replace(/\D/g, '');
  if (/^0\d/.test(digits) || digits.length + fraction.length > MAX_DIGITS) return undefined;
  const size = Number(`${digits}.${fraction}`);
  return {
    value: open || minus || close ? -size : size,
    decimals: fraction.length,
    isGrouped: digits.length < whole.length,
    isEnclosed: open === '(',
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
