/*
 * Finds dates in a text, whether in digits or with the name of a month, and gives them like
 * “2026-03-14”. The names come from the platform's own language data and are collected once, on
 * loading. `datesIn` runs every pattern over the text and leaves it to `dateOf` to refuse what is
 * no day of the calendar.
 */
import { plainWords } from './labels';

const LANGUAGES = ['en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'sv', 'da', 'nb', 'fi', 'pl', 'tr', 'cs', 'hu'];
/** Names whole and short, and as they are written behind a day. */
const NAMES = [{ month: 'long' }, { month: 'short' }, { month: 'long', day: 'numeric' }] as const;

/**
 * Keys are plain and without their period, values are digits like those that the patterns find.
 * The forms differ: Polish has “marzec” alone, but “1 marca”.
 */
const MONTHS = new Map(
  LANGUAGES.flatMap((language) => NAMES.map((form) => new Intl.DateTimeFormat(language, form))).flatMap((format) =>
    Array.from({ length: 12 }, (_, index) => {
      const name = format.formatToParts(new Date(2000, index, 1)).find(({ type }) => type === 'month')?.value ?? '';
      return [plainWords(name).replace('.', ''), String(index + 1)] as const;
    }),
  ),
);

export const isMonth = (name: string): boolean => MONTHS.has(plainWords(name));

/**
 * Only the pattern with `first` and `second` leaves the order open. The signs around the numbers
 * keep it from starting inside amounts or longer codes, and both separators have to be the same.
 */
const FORMS = [
  /(?<![\d.,])(?<year>\d{4})[./-](?<month>\d\d?)[./-](?<day>\d\d?)(?![\d])/,
  /(?<year>\d{4})年 ?(?<month>\d\d?)月 ?(?<day>\d\d?)日/,
  /(?<![\d.,/-])(?<day>\d{1,2})\. ?(?<month>\d{1,2})\. ?(?<year>\d{4}|\d{2})(?![\d%]|[.,]\d)/,
  /(?<![\d.,/-])(?<first>\d{1,2})(?<sign>[/-]) ?(?<second>\d{1,2})\k<sign> ?(?<year>\d{4}|\d{2})(?![\d%]|[.,]\d)/,
  /(?<!\d)(?<day>\d{1,2})(?:st|nd|rd|th|er|º)?[.-]? ?(?:de |d'|of )?(?<name>\p{L}{3,11})[.,-]* ?(?:de |del )?(?<year>\d{4})(?!\d)/u,
  /(?<!\p{L})(?<name>\p{L}{3,10})\.? (?<day>\d{1,2})(?:st|nd|rd|th)? ?,? ?(?<year>\d{4})(?!\d)/u,
].map((form) => new RegExp(form, `${form.flags}g`));

/** In which “4/3/2026” is written. */
export type Order = 'dayFirst' | 'monthFirst';

export interface FoundDate {
  from: number;
  to: number;
  /** Like “2026-03-14”. */
  date: string;
  /** The order that alone makes it a date, as in “14/3/2026”. */
  order?: Order | undefined;
}

/**
 * “4/3/2026” follows the given order and gets no `order` of its own. “14/3/2026” is 14 March even
 * when the month is expected first, since there is no month 14.
 */
export function datesIn(text: string, order: Order = 'dayFirst'): FoundDate[] {
  const found = FORMS.flatMap((form) =>
    Array.from(text.matchAll(form)).flatMap(({ 0: match, index, groups = {} }): FoundDate[] => {
      // A word that is no month, as in “5 pieces 2026”, gives no month, and `dateOf` then refuses
      // the match.
      const { year, month = MONTHS.get(plainWords(groups['name'] ?? '')), day, first, second } = groups;
      const dayFirst = dateOf(year, month ?? second, day ?? first);
      const monthFirst = first ? dateOf(year, first, second) : undefined;
      const date = order === 'monthFirst' ? (monthFirst ?? dayFirst) : (dayFirst ?? monthFirst);
      const only = dayFirst && monthFirst ? undefined : dayFirst ? 'dayFirst' : 'monthFirst';
      return date ? [{ from: index, to: index + match.length, date, order: first ? only : undefined }] : [];
    }),
  );
  // Patterns may find overlapping dates; of those with the same start the longest comes first.
  return found.sort((a, b) => a.from - b.from || b.to - a.to);
}

function dateOf(year = '', month = '', day = ''): string | undefined {
  // Two digits mean this century: “26” is 2026. Counting in UTC keeps the day from shifting with
  // the time zone.
  const date = new Date(Date.UTC(Number(year.length === 2 ? `20${year}` : year), Number(month) - 1, Number(day)));
  // `Date` rolls over instead of failing: 31 April becomes 1 May, whose month is no longer 4.
  const isReal = date.getUTCMonth() + 1 === Number(month) && date.getUTCDate() === Number(day);
  return isReal ? date.toISOString().slice(0, 10) : undefined;
}
