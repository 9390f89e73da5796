/*
 * Reads subtotal, tax and total of an invoice from the texts beside their labels. Every text that
 * holds a number becomes a candidate with the rank of its label, where a lower rank is better.
 * Three candidates that add up win; only without such a set is each amount judged by itself.
 */
import { readNumber } from '../reading/numbers';
import type { DecimalSign } from '../reading/numbers';
import { AMOUNTS } from './labels';
import { labelled } from './places';
import type { Place } from './places';

export interface Amounts {
  subtotal?: number;
  tax?: number;
  total?: number;
}

interface Candidate {
  value: number;
  rank: number;
}

/**
 * Lets sums differ by one cent of rounding, and by the noise of binary fractions, but not by two
 * cents.
 */
const CENT = 0.015;
const PERCENTAGE = /\(?\d+(?:[.,]\d+)?\s?%\)?/g;
/**
 * Keeps the nested search short: at most 144 pairs of total and tax.
 */
const MAX_CANDIDATES = 12;

/** Picks amounts that add up: that tells them from rates, dates and numbers beside the same words. */
export function readAmounts(places: readonly Place[], decimalSign: DecimalSign): Amounts {
  const candidates = (labels: readonly RegExp[]): Candidate[] =>
    labelled(places, labels).flatMap(({ text, rank }) => {
      // Texts without a number drop out here, so the first candidate of a list does have an
      // amount.
      const value = amountIn(text, decimalSign);
      return value === undefined ? [] : [{ value, rank }];
    });
  const [subtotals, taxes, totals] = [AMOUNTS.subtotal, AMOUNTS.tax, AMOUNTS.total].map(candidates) as [
    Candidate[],
    Candidate[],
    Candidate[],
  ];
  return consistent(subtotals, taxes, totals) ?? likely(subtotals, taxes, totals);
}

/**
 * Of 100, 19 and 119 it takes all three, since 100 + 19 = 119; among several such sets the lowest
 * sum of ranks wins, and the earlier one if they are equal.
 */
function consistent(subtotals: Candidate[], taxes: Candidate[], totals: Candidate[]): Amounts | undefined {
  let best: { amounts: Amounts; rank: number } | undefined;
  for (const total of totals.slice(0, MAX_CANDIDATES)) {
    for (const tax of taxes.slice(0, MAX_CANDIDATES)) {
      const subtotal = subtotals.find(({ value }) => Math.abs(value + tax.value - total.value) < CENT);
      // Otherwise 19 + 100 = 119 would pass with the two exchanged. Sizes are compared without
      // their sign, so that −100, −19 and −119 fit as well.
      if (!subtotal || Math.abs(tax.value) >= Math.abs(subtotal.value)) continue;
      const rank = subtotal.rank + tax.rank + total.rank;
      if (best && best.rank <= rank) continue;
      best = { amounts: { subtotal: subtotal.value, tax: tax.value, total: total.value }, rank };
    }
  }
  return best?.amounts;
}

function likely([subtotal]: Candidate[], taxes: Candidate[], totals: Candidate[]): Amounts {
  // Where the label heads a column, the column's first value is found as well; the total is the largest one.
  const total = totals.filter(({ rank }) => rank === totals[0]?.rank).sort((a, b) => b.value - a.value)[0]?.value;
  // An invoice with several tax rates has several tax amounts.
  const rest = total !== undefined && subtotal ? Math.round((total - subtotal.value) * 100) / 100 : 0;
  // An amount found twice counts once. With 100 and 126 the rest is 26, which taxes of 19 and 7
  // explain.
  const sum = [...new Set(taxes.map(({ value }) => value))].reduce((all, value) => all + value, 0);
  if (rest > 0 && Math.abs(rest - sum) < CENT) return { subtotal: subtotal?.value ?? 0, tax: rest, total: total ?? 0 };
  // A whole number may be a rate such as 19, so it is passed over; without a total no tax is
  // taken.
  const tax = taxes.find(({ value }) => value < (total ?? 0) / 2 && value >= 0 && !Number.isInteger(value))?.value;
  return {
    ...(subtotal && subtotal.value <= (total ?? Infinity) && { subtotal: subtotal.value }),
    ...(tax !== undefined && { tax }),
    ...(total !== undefined && { total }),
  };
}

/** The last amount of the text; percentages don't count. */
export function amountIn(text: string, decimalSign: DecimalSign): number | undefined {
  const words = text.replace(PERCENTAGE, ' ').replace(/[:*]/g, ' ').trim().split(/\s+/);
  // Drops words from the front until the rest is a number, so digits grouped by blanks are tried
  // together before their tail alone.
  for (let from = 0; from < words.length; from += 1) {
    const number = readNumber(words.slice(from).join(' '), decimalSign);
    if (number) return number.value;
  }
  return undefined;
}
