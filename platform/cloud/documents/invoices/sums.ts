import { overlapAcross } from '../area';
import { kindOf } from './labels';
import type { SumKind } from './labels';
import { says } from './rows';
import type { PlacedFigure, Row } from './rows';

export interface Sums {
  subtotal?: number | undefined;
  tax?: number | undefined;
  total?: number | undefined;
}

/** An amount, and what the words beside it or above it say that it is. */
interface Claim {
  value: number;
  kind?: SumKind | undefined;
  figure?: PlacedFigure;
  /** Whether it is what its line is about: no amount stands behind it. */
  isLast?: boolean;
}

type ClaimsOf = (...kinds: (SumKind | undefined)[]) => Claim[];

const CENT = 0.011;
/** No sales tax takes a larger share. */
const MAX_TAX = 0.35;
/** Further ones are the same sums again, on other pages. */
const MAX_CLAIMS = 12;
/** How many lines above an amount the head of its column may stand. */
const MAX_ABOVE = 6;
/** What names the whole, and what can only be an amount, such as “$1, 034.00”. */
const WHOLES: readonly (SumKind | undefined)[] = ['gross', 'total', 'due'];
const AMOUNT = /\d[.,] ?\d\d(?![\d.,])/;
const NOTHING: Claim = { value: 0 };

export const isSame = (a: number, b: number): boolean => Math.abs(a - b) < CENT;

export const sumOf = (values: readonly number[]): number =>
  Math.round(100 * values.reduce((sum, value) => sum + value, 0)) / 100;

/**
 * Reads the sums among these rows: those that add up, or else those that nothing contradicts. What the items make may be
 * one of them, whatever its name says.
 */
export function readSums(rows: readonly Row[], ofItems: number): Sums {
  const claims = rows.flatMap((row, index) => claimsIn(row, rows.slice(Math.max(0, index - MAX_ABOVE), index)));
  const claimsOf: ClaimsOf = (...kinds) =>
    kinds.flatMap((kind) => claims.filter((claim) => claim.kind === kind).slice(0, MAX_CLAIMS));
  // An earlier sum is no total where that can’t be read.
  const known = rows.some(isUnread) ? { total: undefined } : {};
  return { ...undisputed(claimsOf), ...known, ...agreement(claimsOf, ofItems) };
}

const isUnread = ({ pieces, amounts }: Row): boolean =>
  amounts.length === 0 &&
  pieces.some(({ plain }) => WHOLES.includes(kindOf(plain))) &&
  pieces.some(({ text }) => AMOUNT.test(text));

function claimsIn({ pieces, amounts }: Row, above: readonly Row[]): Claim[] {
  const names = pieces.filter(says);
  // Without a description it is no item, and what it is stands above, past the other amounts of its column.
  const isBelow = names.every(({ plain }) => kindOf(plain) === 'total');
  const heads = isBelow ? above.flatMap((row) => row.pieces.filter(says)) : [];
  return amounts.flatMap((figure) => {
    const head = heads.findLast((piece) => overlapAcross(piece, figure.piece) > 0);
    return [...names, ...(head ? [head] : [])].map((name) => ({
      ...{ value: figure.value, kind: kindOf(name.plain), figure },
      isLast: name === head || figure === amounts.at(-1),
    }));
  });
}

/** A net, its tax and other changes that make a total. */
function agreement(claimsOf: ClaimsOf, ofItems: number): Sums | undefined {
  const due = claimsOf('due');
  const paid = claimsOf('paid');
  // What is left to pay and what was paid make the whole.
  const parts = due.flatMap((rest) => paid.map(({ value }) => ({ value: rest.value + Math.abs(value) })));
  // What a tax leads to is the total, whatever its name.
  const wholes: Claim[] = [...claimsOf('gross', 'total'), ...due, ...parts, ...paid, ...claimsOf(undefined)];
  const less = claimsOf('withheld', 'reduction').map((claim) => ({ ...claim, value: -Math.abs(claim.value) }));
  const changes = [NOTHING, ...together([...less, ...claimsOf('surcharge')])];
  const taxes = [...together(claimsOf('tax')), NOTHING];
  const isPart = ({ value }: Claim): boolean =>
    claimsOf('gross', 'total').some((claim) => claim.isLast && Math.abs(claim.value) > Math.abs(value) + CENT);
  for (const subtotal of [...claimsOf('net', 'total'), { value: ofItems }]) {
    for (const tax of taxes.filter(({ value }) => isTax(value, subtotal.value))) {
      for (const change of changes) {
        // The same total twice says nothing, and neither does a part's sum.
        const isTwice = change === NOTHING && (subtotal.kind !== 'net' || isPart(subtotal));
        if (tax.value === 0 && (!subtotal.figure || isTwice)) continue;
        const sum = subtotal.value + tax.value + change.value;
        const whole = wholes.find(
          ({ value, kind, figure }) =>
            isSame(value, sum) &&
            (!figure || (figure !== subtotal.figure && (kind || (change === NOTHING && tax.value !== 0)))),
        );
        // Without a tax between them, it is part of the prices.
        if (whole) return { subtotal: subtotal.value, total: whole.value, ...(tax.value !== 0 && { tax: tax.value }) };
      }
    }
  }
  return undefined;
}

/** Each one alone, and all lines together. */
function together(claims: readonly Claim[]): Claim[] {
  const last = claims.filter(({ isLast }) => isLast);
  return [...claims, ...(last.length > 1 ? [{ value: sumOf(last.map(({ value }) => value)) }] : [])];
}

const isTax = (tax: number, subtotal: number): boolean =>
  tax === 0 || (tax > 0 === subtotal > 0 && Math.abs(tax) < MAX_TAX * Math.abs(subtotal));

/** Where nothing adds up, only what stands there once is known; the largest total is the whole, and a tax needs one. */
function undisputed(claimsOf: ClaimsOf): Sums {
  const last = (kind: SumKind): number[] => claimsOf(kind).flatMap(({ value, isLast }) => (isLast ? [value] : []));
  const only = ([value, ...others]: readonly number[]): number | undefined => (others.length === 0 ? value : undefined);
  const totals = (['gross', 'total', 'due', 'paid'] as const).map(last).find((values) => values.length > 0) ?? [];
  const [total] = totals.sort((a, b) => Math.abs(b) - Math.abs(a));
  const subtotal = only(last('net'));
  const tax = only(last('tax'));
  return {
    ...(subtotal !== total && { subtotal }),
    ...(isTax(tax ?? 0, total ?? 0) && { tax }),
    total,
  };
}
