import { CUSTOMER } from './labels';
import type { Place } from './places';

const COMPANY =
  /(?:^|[·|,;]\s*)([\p{Lu}\d][\p{L}\d&.,'’+ -]{0,60}? (?:GmbH(?: & Co\. KG)?|AG|KG|OHG|e\.K\.|B\.?V\.?|N\.?V\.?|Ltd\.?|Limited|PLC|LLP|Inc\.?|LLC|Corp\.?|S\.?A\.?R\.?L\.?|S\.?A\.?S\.?|S\.?A\.?|S\.?L\.?|S\.?r\.?l\.?|S\.?p\.?A\.?|Lda\.?|AB|A\/S|ApS|AS|Oy))(?![\p{L}\d])/u;
const TOP = 0.3;

/** Who sends it: the first company that is not the one that gets it, else what stands largest at the top. */
export function vendorOf(places: readonly Place[], height: number): string | undefined {
  const heads = places.filter(({ plain }) => CUSTOMER.some((label) => label.exec(plain)?.index === 0));
  const isCustomer = (place: Place): boolean =>
    heads.some(
      (head) =>
        head.page === place.page && place.y0 >= head.y0 && place.y0 - head.y0 < 90 && Math.abs(place.x0 - head.x0) < 40,
    );
  const others = places.filter((place) => place.page === 0 && !isCustomer(place));
  const company = others.flatMap(({ text }) => COMPANY.exec(text)?.[1] ?? [])[0];
  if (company) return company.trim();
  const sizeOf = ({ line }: Place): number => line.words[0]?.size ?? 0;
  return others
    .filter(({ y1, plain }) => y1 < height * TOP && /\p{L}{3}/u.test(plain) && !TITLE.test(plain))
    .sort((a, b) => sizeOf(b) - sizeOf(a))[0]?.text;
}

const TITLE =
  /^(?:tax |pro ?forma )?(?:invoice|rechnung|facture|factura|fattura|fatura|factuur|faktura|lasku|receipt|quittung|bill)/;
