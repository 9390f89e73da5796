import { heightOf } from '../reading/area';
import { CUSTOMER, SELLER, TITLE, plainWords } from './labels';
import type { Place } from './places';

const COMPANY =
  /(?:^|[·|,;:]\s*)([\p{Lu}\d][\p{L}\d&.,'’+ -]{0,60}?,? (?:GmbH(?: & Co\. KG)?|AG|KG|OHG|e\.K\.|B\.?V\.?|N\.?V\.?|Ltd\.?|Limited|PLC|LLP|Inc\.?|LLC|Corp\.?|PBC|S\.? ?à ?r\.?l\.?|S\.?A\.?R\.?L\.?|S\.?A\.?S\.?|S\.?A\.?|S\.?L\.?|S\.?r\.?l\.?|S\.?R\.?L\.?|S\.?p\.?A\.?|S\.?N\.?C\.?|Sp\. z o\.o\.|Lda\.?|AB|A\/S|ApS|AS|Oy))(?![\p{L}\d])/u;
/** Where a letter head ends, as a share of the page. */
const TOP = 0.35;
/** How far the lines of an address reach below what heads them, in heights of a line, and how far to its side. */
const [ADDRESS, INDENT] = [7, 3];
/** By how much a name is larger than the rest. */
const LARGER = 1.2;
const MAX_WORDS = 6;

/** Who is called the sender, else the first company that doesn't get it, else the name at the top of the page. */
export function vendorOf(places: readonly Place[], height: number): string | undefined {
  const others = places.filter((place) => !isHeadedBy(CUSTOMER, place, places));
  return (
    places.flatMap((place) => sellerAt(place, places))[0] ??
    others.flatMap(({ text }) => companyIn(text))[0] ??
    letterHead(
      places,
      others.filter(({ y1 }) => y1 < TOP * height),
    )
  );
}

/** “Invoice 17 of Baker Ltd” is no name. */
const companyIn = (text: string): string[] =>
  [COMPANY.exec(text)?.[1]?.trim() ?? ''].filter((name) => name && !TITLE.test(plainWords(name)));

/** Whether a place belongs to the block of lines that begins with such a label. */
const isHeadedBy = (label: RegExp, place: Place, places: readonly Place[]): boolean =>
  places.some(
    (head) =>
      place.y0 >= head.y0 &&
      place.y0 - head.y0 < ADDRESS * heightOf(head) &&
      Math.abs(place.x0 - head.x0) < INDENT * heightOf(head) &&
      label.exec(head.plain)?.index === 0,
  );

/** “From: Baker Ltd”, or the name on the line below. */
function sellerAt(place: Place, places: readonly Place[]): string[] {
  const match = SELLER.exec(place.plain);
  const [, behind] = /^ ?(?::(.*))?$/.exec(place.text.slice(match?.[0].length)) ?? [];
  if (match?.index !== 0 || (behind === undefined && place.plain.trim() !== match[0])) return [];
  const below = places.find((other) => other.y0 > place.y0 + heightOf(place) / 2 && isHeadedBy(SELLER, other, [place]));
  return [...companyIn(behind?.trim() ?? ''), behind?.trim() ?? '', below?.text ?? ''].filter(isName).slice(0, 1);
}

/** Below the title stands who gets it, if nothing else is said there; and amounts end every letter head. */
function letterHead(places: readonly Place[], senders: readonly Place[]): string | undefined {
  const title = places.find(({ plain }) => TITLE.test(plain))?.row.y0 ?? Infinity;
  const amounts = places.find(({ row }) => row.figures.some(({ isMoney }) => isMoney))?.row.y0 ?? Infinity;
  const names = senders
    .filter(({ row, plain }) => row.y0 <= title && row.y0 < amounts && !TITLE.test(plain))
    // “Anna Baker · High Street 5 · Leeds” stands above the window of an envelope.
    .map((place) => ({ ...place, text: place.text.split(/ [·•|] /)[0] ?? '' }))
    .filter(({ text }) => isName(text));
  const sizeOf = ({ row }: Place): number => row.words[0]?.size ?? 0;
  const [first] = names;
  const largest = names.toSorted((a, b) => sizeOf(b) - sizeOf(a))[0];
  const name = first && largest && sizeOf(largest) > LARGER * sizeOf(first) ? largest : first;
  return name?.text.replace(/^[*=\s]+|[*=\s]+$/g, '');
}

/** No address, no sentence and nothing with a label of its own. */
const isName = (text: string): boolean =>
  /\p{Script=Latin}{3}/u.test(text) && !/[:@]|\d{2}|(?: \S+){4}\.$/.test(text) && text.split(' ').length <= MAX_WORDS;
