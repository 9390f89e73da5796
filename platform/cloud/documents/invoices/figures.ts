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

/** “- € 1.50”, “( CHF 17.00 )”, “7%”, also “x6” and “2,5h”. */
const FIGURE = new RegExp(
  `(?<!\\S)(?:\\( ?)?(?:[+−–-] ?)?(?:(${CURRENCY})\\.? ?|x)?[−–-]?\\d[\\d.,'’\\u00A0]*-?(?: ?(${CURRENCY})\\.?| ?%|(x|\\p{L}{1,3}))?(?: ?\\))?(?!\\S)`,
  'gu',
);
/** “1 601.30” may be one number or two, where the document doesn’t tell. */
const TORN = /(?<!\S)\D?\d{1,3},? \d{3}(?!\d)\S*/g;

export function figuresIn(text: string, sign: DecimalSign): Figure[] {
  const certain = covered(text, [...datesIn(text), ...placesOf(text, TORN)], '/');
  return placesOf(certain, FIGURE).flatMap(({ match: [found, before, after, unit], from, to }) => {
    const number = found.replace(/[^\d.,'’\u00A0()+−–%-]/g, '');
    const read = readNumber(number, (/([.,])\d{1,2}\D*$/.exec(number)?.[1] as DecimalSign | undefined) ?? sign);
    const currency = before ?? after;
    const isMoney = currency !== undefined || (!unit && read?.decimals === 2);
    return read && read.after !== '%' ? [{ value: read.value, isMoney, currency, from, to }] : [];
  });
}

const placesOf = (text: string, form: RegExp): (Pick<Figure, 'from' | 'to'> & { match: RegExpExecArray })[] =>
  Array.from(text.matchAll(form), (match) => ({ match, from: match.index, to: match.index + match[0].length }));

/** The text with these signs in the place of parts of it. */
export const covered = (text: string, parts: readonly Pick<Figure, 'from' | 'to'>[], sign: string): string =>
  parts.reduce((rest, { from, to }) => rest.slice(0, from) + sign.repeat(to - from) + rest.slice(to), text);
