import { ADDRESS, CUSTOMER, SELLER, TITLE, plainWords } from './labels';
import { labelled } from './places';
import type { Row } from './rows';

const COMPANY =
  /(?:^|[·|,;:–]\s*)([\p{Lu}\d][\p{L}\d&.,'’„”"+ -]{0,60}?,? (?:GmbH(?: & Co\. KG)?|AG|KG|OHG|e\.K\.|B\.?V\.?|N\.?V\.?|Ltd\.?|Limited|PLC|LLP|Inc\.?|LLC|Corp\.?|PBC|S\.? ?à ?r\.?l\.?|S\.?A\.?R\.?L\.?|S\.?A\.?S\.?|S\.?A\.?|S\.?L\.?|S\.?r\.?l\.?|S\.?R\.?L\.?|S\.?p\.?A\.?|[Ss]\.?[Nn]\.?[Cc]\.?|Sp\. z o\.o\.|Lda\.?|s\.c\.|e\.U\.|AB|A\/S|ApS|AS|Oy))(?![\p{L}\d])/u;
const MAX_WORDS = 8;

/** “Anna Baker · High Street 5 · Leeds” stands above the window of an envelope. */
const SENDER = /^[^·•|]+(?= [·•|] .*\d)/;

/** Who is called the sender, else the company that the letter head names, else what stands there: others may pay. */
export function vendorOf(rows: readonly Row[]): string | undefined {
  const namesIn = (texts: readonly string[]): string[] =>
    texts
      .filter((text) => ![TITLE, CUSTOMER, ADDRESS].some((label) => label.test(plainWords(text))))
      .flatMap((text) => COMPANY.exec(text)?.[1] ?? (isName(text) ? text : []));
  const texts = rows.flatMap(({ pieces }) => pieces.map(({ text }) => text));
  // Below the title stands who gets it; amounts end every letter head.
  const end = rows.find(({ pieces, amounts }) => amounts.length > 0 || pieces.some(({ plain }) => TITLE.test(plain)));
  const top = rows.filter(({ y0 }) => !end || y0 < (end.y0 + end.y1) / 2).flatMap(({ pieces }) => pieces);
  const [head] = namesIn([...top.map(({ text }) => text), ...texts.flatMap((text) => SENDER.exec(text) ?? [])]);
  const words = plainWords(head ?? '').match(/\p{L}{4,}/gu) ?? [];
  const companies = texts.flatMap((text) => COMPANY.exec(text)?.[1] ?? []);
  // In the head of a table it is who sold that.
  const blocks = rows.filter(({ pieces }) => pieces.length < 3);
  return (
    namesIn(labelled(blocks, [SELLER]).map(({ text }) => text.trim()))[0] ??
    companies.find((name) => words.some((word) => plainWords(name).includes(word))) ??
    head
  );
}

/** No address, no sentence and nothing with a label of its own. */
const isName = (text: string): boolean =>
  /\p{Script=Latin}{4}/u.test(text) && !/[:@\d]|(?: \S+){4}\.$/.test(text) && text.split(' ').length <= MAX_WORDS;
