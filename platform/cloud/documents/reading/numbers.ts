/** What parts the whole from its fraction, in the country where a document was written. */
export type DecimalSign = '.' | ',';

export interface WrittenNumber {
  value: number;
  decimals: number;
  /** The digits before the fraction, with the signs between them. */
  whole: string;
  /** What stands around the digits: currencies, “%”, and the signs of a negative number. */
  before: string;
  after: string;
}

export const CURRENCY_CODES = Intl.supportedValuesOf('currency');
/** Some are words too, and count beside amounts only. */
const WORDS = ['ALL', 'BAM', 'CUP', 'GEL', 'MAD', 'MOP', 'PEN', 'SOS', 'TOP', 'TRY'];
export const CLEAR_CODES = CURRENCY_CODES.filter((code) => !WORDS.includes(code)).join('|');
const SIGNS = '[A-Z]{0,2}\\p{Sc}';
const NAMES = '(?:Php|[Kk]r|zł|Kč|Ft|S?Fr|Rs|TL|Bs|RM|Rp|F?CFA)\\.?';
/** Any sign, code or name beside an amount. */
export const CURRENCY = `(?:${SIGNS}|(?:${CURRENCY_CODES.join('|')}|${NAMES})(?!\\p{L}))`;
/** A word that can be nothing else. */
export const CURRENCY_SIGN = new RegExp(`^(?:${SIGNS}|${CLEAR_CODES}|${NAMES})$`, 'u');

/** One sign parts all thousands, in India also the hundreds of them; a usual blank parts two numbers. */
const formOf = (decimalSign: DecimalSign, group: string): RegExp => {
  const whole = `\\d{1,3}(?<group>[${group}'’′\\u00A0\\u2009\\u202F])\\d{3}(?:\\k<group>\\d{3})*|\\d{1,2}(?:[${group}]\\d\\d)+[${group}]\\d{3}|\\d+`;
  const around = `(?:${CURRENCY}|[-−–+()%\\s])*`;
  // “12,–” and “4500/-” have no cents.
  const after = `(?:[.,][-–]{1,2}|/-)?(?<behind>${around})(?:[CD][Rr])?`;
  return new RegExp(
    `^(?<before>${around})(?<whole>${whole})(?:[${decimalSign}](?<fraction>\\d+))?(?<after>${after})$`,
    'u',
  );
};
const FORMS = { '.': formOf('.', ','), ',': formOf(',', '.') };
/** More digits than a spreadsheet or a computer keeps; it is a reference. */
const MAX_DIGITS = 15;

/**
 * Reads only what can be nothing but an amount: no dates, no references with leading zeros. Where nothing tells the sign,
 * “1.234” may be one or a thousand, and “12.5” is clear.
 */
export function readNumber(text: string, decimalSign: DecimalSign | undefined): WrittenNumber | undefined {
  if (decimalSign) return readBy(text.trim(), decimalSign);
  const one = readNumber(text, '.');
  const other = readNumber(text, ',');
  return one && other && one.value !== other.value ? undefined : (one ?? other);
}

function readBy(text: string, decimalSign: DecimalSign): WrittenNumber | undefined {
  const parts = FORMS[decimalSign].exec(text)?.groups;
  if (!parts) return undefined;
  const { before = '', whole = '', fraction = '', after = '', behind = '' } = parts;
  const digits = whole.replace(/\D/g, '');
  if (/^0\d/.test(digits) || digits.length + fraction.length > MAX_DIGITS) return undefined;
  // “TL-2041” is a reference, and “18+” means more than that.
  if (!fraction && ((digits === whole && /\p{L}[-−–]?$/u.test(before)) || behind.includes('+'))) return undefined;
  // “$10,000–” goes on in the next line, and in “14.6 –” the next column has none.
  if (/\s[-−–]/.test(behind) || (!fraction && behind.startsWith('–'))) return undefined;
  const signs = (before + behind).replace(/[^-−–+()%]/g, '').replace('%', '');
  if (!/^(?:[-−–+]?|\(\))$/.test(signs)) return undefined;
  const size = Number(`${digits}.${fraction}`);
  return { value: signs && signs !== '+' ? -size : size, decimals: fraction.length, whole, before, after };
}

/** Numbers of such a form that end where it does. */
const numbersLike = (...forms: string[]): RegExp => new RegExp(`(?<![\\d.,])(?:${forms.join('|')})(?![\\d.,])`, 'gu');
/** “12.50” may be a time or a day, but for a currency or “%” beside it; “0.420” and “1334.764” have no thousands. */
const WITH_POINT = numbersLike(
  ...[String.raw`\d{1,3}(?:,\d{3}){2,}`, String.raw`(?:\d+(?:,\d{3})+|3[2-9]|[4-9]\d|\d{3,})\.\d\d`],
  ...[String.raw`\d+\.[6-9]\d`, String.raw`(?:0|\d{4,})\.\d+`],
  String.raw`\d{1,3},\d{3}\n(?:\p{L}+\n)?[1-9]\d\d\n(?:\p{L}+\n)?\d{1,3},\d{3}`,
  ...[String.raw`(?<=\p{Sc}\s?)\d+\.\d\d?`, String.raw`\d+\.\d\d?(?=\s?[%\p{Sc}])`],
  // Money has no third decimal, but for that of fuel: “1,859 €”, “R$ 5,899”.
  ...[String.raw`(?<=(?<!R)[$£]\s?)\d{1,3},\d{3}`, String.raw`(?<=€)(?:[3-9]|\d\d\d?),\d{3}`],
);
const WITH_COMMA = numbersLike(
  ...[String.raw`\d{1,3}(?:\.\d{3}){2,}`, String.raw`\d+(?:\.\d{3})*,\d{1,2}`, String.raw`(?:0|\d{4,}),\d+`],
  String.raw`(?:[3-9]|\d\d\d?)\.\d{3}(?=\s?€)`,
);
/** If all that have a point look so, they may be thousands in any language, or measured to three places. */
const GROUPED = /(?<![\d.,])[1-9]\d{0,2}\.\d{3}(?![\d.,])/g;
const PARTED = /(?<![\d.,])\d+\.\d+(?![\d.,])/g;
const LEAST_GROUPED = 5;
/** Where these are written, so is the point. */
const LANGUAGES = /\bthe\b|\p{Script=Han}/iu;
/** Words of the languages that write the comma, also above and beside short tables; one alone may be part of a name. */
const COMMA_WORDS = new RegExp(
  `\\b(?:${[
    'd(?:er|ie|as)|und|mit|für|de[ls]?|du|l[aeo]s?|el|et|que|por|para|pour|d[io]|della|il|per|van|het|een|voor|och|att|för|og|til|som',
    'Betrag|Summe|Umsatz|Menge|Preis|Anzahl|Miete|Jahr|Monat|Nord|Süd|Ost|Januar|Februar|März|Juni|Juli|Oktober|Dezember',
    'Montant|Prix|Loyer|Mois|Importe|Precio|Cantidad|Ventas|Mes|Importo|Prezzo|Bedrag|Prijs|Aantal|Maand',
  ].join('|')})\\b`,
  'gu',
);
/** English words that few others look like. */
const POINT_WORDS = new RegExp(
  `\\b(?:${[
    'and|of|for|with|from|are|not|by|your|this|have|which',
    'amount|price|sales|income|costs?|expenses|rent|quantity|members|visitors|staff|year|month|week|north|south|east',
    'january|february|march|june|july|october|december',
  ].join('|')})\\b`,
  'giu',
);
const LEAST_WORDS = 3;

/** By the amounts that can only be read in one way, and by the language; undefined where both signs may be meant. */
export function decimalSignOf(texts: readonly string[]): DecimalSign | undefined {
  const text = texts.join('\n');
  const grouped = text.match(GROUPED)?.length ?? 0;
  const [ofComma = 0, ofPoint = 0] = [COMMA_WORDS, POINT_WORDS].map(
    (words) => new Set(text.match(words)?.map((word) => word.toLowerCase())).size,
  );
  const hasPoint = LANGUAGES.test(text) || ofPoint >= Math.max(LEAST_WORDS, ofComma);
  const hasComma = !hasPoint && ofComma >= LEAST_WORDS;
  const commas = (text.match(WITH_COMMA)?.length ?? 0) + Number(hasComma);
  if (grouped >= LEAST_GROUPED && grouped === text.match(PARTED)?.length) return commas > 0 ? ',' : undefined;
  const points = (text.match(WITH_POINT)?.length ?? 0) + Number(hasPoint);
  if (commas > 2 * points) return ',';
  return points > 2 * commas ? '.' : undefined;
}
