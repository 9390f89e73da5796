import { CUSTOMER, SELLER, TITLE, plainWords } from './labels';
import { labelled } from './places';
import type { Row } from './rows';

const COMPANY =
  /(?:^|[·|,;:–]\s*)([\p{Lu}\d][\p{L}\d&.,'’„”"+ -]{0,60}?,? (?:GmbH(?: & Co\. KG)?|AG|KG|OHG|e\.K\.|B\.?V\.?|N\.?V\.?|Ltd\.?|Limited|PLC|LLP|Inc\.?|LLC|Corp\.?|PBC|S\.? ?à ?r\.?l\.?|S\.?A\.?R\.?L\.?|S\.?A\.?S\.?|S\.?A\.?|S\.?L\.?|S\.?r\.?l\.?|S\.?R\.?L\.?|S\.?p\.?A\.?|[Ss]\.?[Nn]\.?[Cc]\.?|Sp\. z o\.o\.|Lda\.?|AB|A\/S|ApS|AS|Oy))(?![\p{L}\d])/u;
/** Where a letter head ends, as a share of the page. */
const TOP = 0.35;
const MAX_WORDS = 8;

/** Who is called the sender, else the company that the letter head names, else what stands there. */
export function vendorOf(all: readonly Row[], height: number): string | undefined {
  const rows = all.filter(({ page }) => page === 0);
  const texts = (label: RegExp): string[] => labelled(rows, [label]).map(({ text }) => text.trim());
  const customers = new Set(texts(CUSTOMER));
  const isOther = (text: string): boolean =>
    TITLE.test(plainWords(text)) || CUSTOMER.test(plainWords(text)) || customers.has(text);
  const companies = rows
    .flatMap(({ pieces }) => pieces.filter(({ text }) => !isOther(text)))
    .flatMap(({ text }) => COMPANY.exec(text)?.[1] ?? [])
    .filter((name) => !/\d{3}/.test(name));
  const head = letterHead(
    rows.filter(({ y1 }) => y1 < TOP * height),
    isOther,
  );
  const words = plainWords(head ?? '').match(/\p{L}{4,}/gu) ?? [];
  return (
    texts(SELLER)
      .filter((text) => !isOther(text))
      .flatMap((text) => COMPANY.exec(text)?.[1] ?? (isName(text) ? text : []))[0] ??
    companies.find((name) => words.some((word) => plainWords(name).includes(word))) ??
    head ??
    companies[0]
  );
}

/** The first name above the title, below which stands who gets it; amounts end every letter head. */
function letterHead(rows: readonly Row[], isOther: (text: string) => boolean): string | undefined {
  const end = rows.find(({ pieces, amounts }) => amounts.length > 0 || pieces.some(({ plain }) => TITLE.test(plain)));
  return (
    rows
      .filter(({ y0 }) => y0 <= (end?.y0 ?? Infinity))
      .flatMap(({ pieces }) => pieces)
      // “Anna Baker · High Street 5 · Leeds” stands above the window of an envelope.
      .map(({ text }) => (text.split(/ [·•|] /)[0] ?? '').replace(/^[*=\s]+|[*=\s]+$/g, ''))
      .find((text) => isName(text) && !isOther(text))
  );
}

/** No address, no sentence and nothing with a label of its own. */
const isName = (text: string): boolean =>
  /\p{Script=Latin}{4}/u.test(text) && !/[:@\d]|(?: \S+){4}\.$/.test(text) && text.split(' ').length <= MAX_WORDS;
