import { readNumber } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
import { withoutCurrency } from './currency';
import { datesIn } from './dates';

/** A number in a text that belongs to no date or code. */
export interface Figure {
  value: number;
  /** It has a currency, or as many decimals as money has. */
  isMoney: boolean;
  /** As it is written: “€”, “CHF”. */
  currency?: string;
  /** The place in its text. */
  from: number;
  to: number;
}

/** “( CHF 17.00 )” */
const MAX_WORDS = 4;

export function figuresIn(text: string, sign: DecimalSign): Figure[] {
  const undated = covered(text, datesIn(text), '/');
  const words = Array.from(undated.matchAll(/[^ ]+/g), ({ 0: word, index }) => [index, index + word.length] as const);
  const figures: Figure[] = [];
  for (const [from] of words) {
    if (from < (figures.at(-1)?.to ?? 0)) continue;
    const ends = words.flatMap(([start, end]) => (start >= from ? [end] : [])).slice(0, MAX_WORDS);
    const found = ends.reverse().flatMap((to) => figureAt(undated, from, to, sign));
    figures.push(...found.slice(0, 1));
  }
  return figures;
}

function figureAt(text: string, from: number, to: number, sign: DecimalSign): Figure[] {
  const { number, sign: currency } = withoutCurrency(text.slice(from, to));
  const read = readNumber(number, (/([.,])\d{1,2}\D*$/.exec(number)?.[1] as DecimalSign | undefined) ?? sign);
  // “1 601.30” may be one number or two, where the document doesn’t tell.
  const isTorn = /(?:^|\D)\d{1,3},? $/.test(text.slice(0, from)) && /^\d{3}(?!\d)/.test(text.slice(from, to));
  if (!read || isTorn || read.after === '%' || /^ ?%/.test(text.slice(to))) return [];
  const isMoney = currency !== undefined || read.decimals === 2;
  return [{ value: read.value, isMoney, ...(currency && { currency }), from, to }];
}

/** The text with these signs in the place of parts of it. */
export const covered = (text: string, parts: readonly Pick<Figure, 'from' | 'to'>[], sign: string): string =>
  parts.reduce((rest, { from, to }) => rest.slice(0, from) + sign.repeat(to - from) + rest.slice(to), text);
