import { CURRENCY, readNumber } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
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

/** Also “x6” and “2,5h”; nobody knows whether “1 601.30” is one number or two. */
const FIGURE = new RegExp(
  `(?<!\\S|\\d,? (?=\\d{3}(?!\\d)))x?(?<number>(?:(?:[-−–+(]|${CURRENCY}) ?)*\\d[\\d.,'’′\\u00A0\\u2009\\u202F]*-?(?: ?(?:${CURRENCY}|[%)-]))*)(?<unit> ?(?:x|\\p{L}{1,3}))?(?!\\S)`,
  'gu',
);
const SIGN = new RegExp(CURRENCY, 'u');

export function figuresIn(text: string, sign: DecimalSign | undefined): Figure[] {
  const undated = covered(text, datesIn(text), '/');
  return Array.from(undated.matchAll(FIGURE)).flatMap(({ 0: found, index: from, groups = {} }) => {
    const { number = '', unit } = groups;
    const read = readNumber(number, sign);
    const currency = SIGN.exec(number)?.[0];
    const isMoney = currency !== undefined || (!unit && read?.decimals === 2);
    return read && !number.includes('%')
      ? [{ value: read.value, isMoney, currency, from, to: from + found.length }]
      : [];
  });
}

/** The text with these signs in the place of parts of it. */
export const covered = (text: string, parts: readonly Pick<Figure, 'from' | 'to'>[], sign: string): string =>
  parts.reduce((rest, { from, to }) => rest.slice(0, from) + sign.repeat(to - from) + rest.slice(to), text);
