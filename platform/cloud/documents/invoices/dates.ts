import { plainWords } from './labels';

/** How the months' names begin, in the languages of the labels. */
const MONTHS = [
  /^(?:jan|gen|ene|tammi)/,
  /^(?:feb|fev|helmi)/,
  /^(?:mar|maa|mrt|maerz|marz)/,
  /^(?:apr|avr|abr|huhti)/,
  /^(?:may|mai|mag|mei|maj|touko)/,
  /^(?:jun|juin|giu|kesa)/,
  /^(?:jul|juil|lug|heina)/,
  /^(?:aug|aou|ago|elo)/,
  /^(?:sep|set|syys)/,
  /^(?:oct|okt|ott|out|loka)/,
  /^(?:nov|marras)/,
  /^(?:dec|dez|dic|des|joulu)/,
];

const NUMERIC = /(?<!\d)(\d{1,2})[./-](\d{1,2})[./-](\d{4}|\d{2})(?!\d)/;
const ISO = /(?<!\d)(\d{4})[./-](\d\d)[./-](\d\d)(?!\d)/;
const DAY_FIRST = /(?<!\d)(\d{1,2})(?:st|nd|rd|th|er)?\.? (?:de |d')?(\p{L}{3,10})\.?,? (?:de )?(\d{4})(?!\d)/u;
const MONTH_FIRST = /(?<!\p{L})(\p{L}{3,10})\.? (\d{1,2})(?:st|nd|rd|th)?,? (\d{4})(?!\d)/u;

/** The first date of the text as “2026-03-14”. `isMonthFirst` decides what “4/3/2026” means. */
export function readDate(text: string, isMonthFirst: boolean): string | undefined {
  const iso = ISO.exec(text);
  if (iso) return dateOf(iso[1], iso[2], iso[3]);
  const numeric = NUMERIC.exec(text);
  if (numeric) {
    const [, first, second, year] = numeric;
    // A number above 12 can only be the day.
    const isSwapped = Number(second) > 12 || (isMonthFirst && Number(first) <= 12);
    return isSwapped ? dateOf(year, first, second) : dateOf(year, second, first);
  }
  const [, day, name, year] = DAY_FIRST.exec(text) ?? [];
  if (name && monthOf(name)) return dateOf(year, monthOf(name), day);
  const [, month, dayOfMonth, ofYear] = MONTH_FIRST.exec(text) ?? [];
  return month && monthOf(month) ? dateOf(ofYear, monthOf(month), dayOfMonth) : undefined;
}

function monthOf(name: string): string | undefined {
  const index = MONTHS.findIndex((form) => form.test(plainWords(name)));
  return index < 0 ? undefined : String(index + 1);
}

function dateOf(year = '', month = '', day = ''): string | undefined {
  const date = new Date(Date.UTC(Number(year.length === 2 ? `20${year}` : year), Number(month) - 1, Number(day)));
  const isReal = date.getUTCMonth() + 1 === Number(month) && date.getUTCDate() === Number(day);
  return isReal ? date.toISOString().slice(0, 10) : undefined;
}

/** Whether the document writes its months first, by a date that can only be read so, or else by its country. */
export function writesMonthFirst(text: string, isAmerican: boolean): boolean {
  const dates = Array.from(text.matchAll(new RegExp(NUMERIC, 'g')));
  if (dates.some(([, first]) => Number(first) > 12)) return false;
  return dates.some(([, , second]) => Number(second) > 12) || isAmerican;
}
