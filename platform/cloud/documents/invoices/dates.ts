import { plainWords } from './labels';

const LANGUAGES = ['en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'sv', 'da', 'nb', 'fi', 'pl', 'tr', 'cs', 'hu'];

/** The months by their names, as they stand alone and in a date, whole and short. */
const MONTHS = new Map(
  Array.from({ length: 12 }, (_, index) =>
    LANGUAGES.flatMap((language) =>
      ([{ month: 'long' }, { month: 'short' }, { month: 'long', day: 'numeric' }] as const).map((form) => {
        const parts = new Intl.DateTimeFormat(language, form).formatToParts(new Date(2000, index, 1));
        return [
          plainWords(parts.find(({ type }) => type === 'month')?.value ?? '').replace('.', ''),
          index + 1,
        ] as const;
      }),
    ),
  ).flat(),
);

const FORMS = [
  /(?<![\d.,])(?<year>\d{4})[./-](?<month>\d\d?)[./-](?<day>\d\d?)(?![\d])/,
  /(?<year>\d{4})年 ?(?<month>\d\d?)月 ?(?<day>\d\d?)日/,
  /(?<![\d.,/-])(?<first>\d{1,2})(?<sign>[./-]) ?(?<second>\d{1,2})\k<sign> ?(?<year>\d{4}|\d{2})(?![\d%]|[.,]\d)/,
  /(?<!\d)(?<day>\d{1,2})(?:st|nd|rd|th|er|º)?[.-]? ?(?:de |d'|of )?(?<name>\p{L}{3,11})[.,-]* ?(?:de |del )?(?<year>\d{4})(?!\d)/u,
  /(?<!\p{L})(?<name>\p{L}{3,10})\.? (?<day>\d{1,2})(?:st|nd|rd|th)? ?,? ?(?<year>\d{4})(?!\d)/u,
].map((form) => new RegExp(form, `${form.flags}g`));

interface FoundDate {
  from: number;
  to: number;
  /** Like “2026-03-14”. Without knowing whether the month comes first, “4/3/2026” means nothing. */
  read(isMonthFirst: boolean | undefined): string | undefined;
  /** Whether the month comes first, where only that can be. */
  isMonthFirst: boolean | undefined;
}

export function datesIn(text: string): FoundDate[] {
  const found = FORMS.flatMap((form) =>
    Array.from(text.matchAll(form)).flatMap(({ 0: match, index, groups = {} }) => {
      const { year = '', month = String(MONTHS.get(plainWords(groups['name'] ?? ''))), day, first, second } = groups;
      const [a, b] = [Number(first), Number(second)];
      const isMonthFirst = b > 12 ? true : a > 12 ? false : undefined;
      const read = (order: boolean | undefined): string | undefined => {
        if (day) return dateOf(year, month, day);
        const isFirst = isMonthFirst ?? (a === b ? true : order);
        return isFirst === undefined ? undefined : isFirst ? dateOf(year, first, second) : dateOf(year, second, first);
      };
      const isReal = (read(true) ?? read(false)) !== undefined;
      return isReal ? [{ from: index, to: index + match.length, read, isMonthFirst }] : [];
    }),
  );
  return found.sort((a, b) => a.from - b.from || b.to - a.to);
}

function dateOf(year = '', month = '', day = ''): string | undefined {
  const date = new Date(Date.UTC(Number(year.length === 2 ? `20${year}` : year), Number(month) - 1, Number(day)));
  const isReal = date.getUTCMonth() + 1 === Number(month) && date.getUTCDate() === Number(day);
  return isReal ? date.toISOString().slice(0, 10) : undefined;
}
