import type { Term } from './terms';

/** Speaks for what stays, or for less than everything. */
const SPARES =
  /\b(?:stays?|keep|kept|remains?|leave|fine|ok(?:ay)?|allowed|except|unless|apart from|other than|instead of|(?<!\b(?:not|never|no longer) (?:be )?)(?:readable|visible)|(?<!n['’]?t |not )(?:want|need)s? to (?:see|read)|(?:they|he|she) (?:need|want)s?(?! to)|no need|not (?:on |for )?(?:pages?|the|my|our|his|her|their|mine|ours|to|for)|just not)\b|(?<!\b(?:is|are|its|it['’]s|not) )\b(?:only|just)\b/i;
/** Where one saying about something may end and the next begin. */
const BORDER = /[.,;:!?()\n]+(?=\s|$)|\s(?=(?:but|except|unless|because|so|since|apart|other|instead|if)\s)/g;

/** "Page 1 has the map on it, keep that" */
const KEEPS_THEM =
  /\bkeep (?:them|it|that|those|this|these|both)\b|\b(?:they|it|that|both) (?:\w+ )?(?:stays?|remains?)\b/i;

/** Whether the words around a thing want it to stay. */
export const isSpared = (term: Term, text: string): boolean =>
  SPARES.test(saidWith(term, text)) || KEEPS_THEM.test(text);

/** The words around a thing, up to where the next saying begins. */
export function saidWith({ start, end }: Term, text: string): string {
  const borders = [...text.matchAll(BORDER)].map(({ index }) => index);
  return text.slice(
    borders.findLast((at) => at <= start) ?? 0,
    borders.find((at) => at >= end),
  );
}
