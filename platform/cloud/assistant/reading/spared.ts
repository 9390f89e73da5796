import type { Term } from './terms';

/** Rules something out of what is wanted. */
export const EXCEPTS = /\b(?:but not|except|unless|apart from|other than|only (?:if|when))\b/i;
/** Speaks for what stays, or for less than everything. */
export const SPARES =
  /\b(?:stays?|keep|kept|remains?|leave|fine|ok(?:ay)?|allowed|except|unless|apart from|other than|instead of|readable|visible|(?<!n['’]?t |not )(?:want|need)s? to (?:see|read)|(?:they|he|she) (?:need|want)s?(?! to)|no need|not (?:on |for )?(?:pages?|the|my|our|his|her|their|mine|ours|to|for)|just not)\b|(?<!\b(?:is|are|its|it['’]s|not) )\b(?:only|just)\b/i;
/** Where one saying about something may end and the next begin. */
const BORDER = /[.,;:!?()\n]+(?=\s|$)|\s(?=(?:but|except|unless|because|so|since|apart|other|instead|if)\s)/g;

/** Whether the words around a thing want it to stay. */
export const isSpared = (term: Term, text: string): boolean => SPARES.test(saidWith(term, text));

/** The words around a thing, up to where the next saying begins. */
export function saidWith({ start, end }: Term, text: string): string {
  const borders = [...text.matchAll(BORDER)].map(({ index }) => index);
  return text.slice(
    borders.findLast((at) => at <= start) ?? 0,
    borders.find((at) => at >= end),
  );
}
