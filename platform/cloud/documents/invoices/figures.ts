import { readNumber } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
import { CURRENCY } from './currency';
import { datesIn } from './dates';

/** A number in a text that belongs to no date or code. */
export interface Figure {
  value: number;
  /** It has a currency, or as many decimals as money has. */
  isMoney: boolean;
  /** As it is written: “€”, “CHF”. */
  currency: string | undefined;
  /** The place in its text. */
  from: number;
  to: number;
}

/** “- € 1.50”, “( CHF 17.00 )”, “7%”, also “x6” and “2,5h”; nobody knows whether “1 601.30” is one number or two. */
const FIGURE = new RegExp(
  `(?<!\\S|\\d,? (?=\\d{3}(?!\\d)))(?:\\( ?)?(?:[+−–-] ?)?(?:(${CURRENCY})\\.? ?|x)?[−–-]?\\d[\\d.,'’′\\u00A0]*-?(?: ?(${CURRENCY})\\.?| ?%|(x|\\p{L}{1,3}))?(?: ?\\))?(?!\\S)`,
  'gu',
);

export function figuresIn(text: string, sign: DecimalSign): Figure[] {
  const undated = covered(text, datesIn(text), '/');
  return Array.from(undated.matchAll(FIGURE)).flatMap(({ 0: found, 1: before, 2: after, 3: unit, index: from }) => {
    const number = found.replace(/[^\d.,'’′\u00A0()+−–%-]/g, '');
    const read = readNumber(number, (/([.,])\d{1,2}\D*$/.exec(number)?.[1] as DecimalSign | undefined) ?? sign);
    const currency = before ?? after;
    const isMoney = currency !== undefined || (!unit && read?.decimals === 2);
    return read && read.after !== '%' ? [{ value: read.value, isMoney, currency, from, to: from + found.length }] : [];
  });
}

/** The text with these signs in the place of parts of it. */
export const covered = (text: string, parts: readonly Pick<Figure, 'from' | 'to'>[], sign: string): string =>
  parts.reduce((rest, { from, to }) => rest.slice(0, from) + sign.repeat(to - from) + rest.slice(to), text);
