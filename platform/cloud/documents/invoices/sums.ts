import { overlapAcross } from '../reading/area';
import { kindOf } from './labels';
import type { SumKind } from './labels';
import { says } from './rows';
import type { PlacedFigure, Row } from './rows';

export interface Sums {
  subtotal?: number | undefined;
  tax?: number | undefined;
  total?: number | undefined;
}

/** An amount that stands where the words of its kind lead. */
interface Claim {
  kind?: SumKind | undefined;
  value: number;
  figure?: PlacedFigure;
  /** How many amounts stand behind it on its line: the last one is what the line is about. */
  doubt: number;
}

type ClaimsOf = (...kinds: SumKind[]) => Claim[];

const CENT = 0.011;
/** No sales tax takes a larger share. */
const MAX_TAX = 0.35;
/** Further ones are the same sums again, on other pages. */
const MAX_CLAIMS = 12;
/** How many lines above an amount the head of its column may stand. */
const MAX_ABOVE = 6;

export const isSame = (a: number, b: number): boolean => Math.abs(a - b) < CENT;

export const sumOf = (values: readonly number[]): number => values.reduce((sum, value) => sum + value, 0);

/**
 * Reads the sums among these rows: those that add up, or else those that nothing contradicts. What the items make may be
 * one of them, whatever its name says.
 */
export function readSums(rows: readonly Row[], ofItems: readonly number[]): Sums {
  const claims = rows.flatMap((row, index) => claimsIn(row, rows.slice(Math.max(0, index - MAX_ABOVE), index)));
  const claimsOf: ClaimsOf = (...kinds) =>
    kinds.flatMap((kind) => claims.filter((claim) => claim.kind === kind).slice(0, MAX_CLAIMS));
  const [best] = agreements(claimsOf, ofItems).sort((a, b) => a.doubt - b.doubt);
  const known = undisputed(claimsOf);
  // Without a tax between them, the tax is part of the prices.
  return { ...known, ...best?.sums, ...(best?.sums.tax === 0 && { tax: known.tax }) };
}

function claimsIn({ pieces, amounts }: Row, above: readonly Row[]): Claim[] {
  const names = pieces.filter(says);
  // Without a description it is no item, and what it is stands above, past the other amounts of its column.
  const isBelow = names.every(({ plain }) => kindOf(plain) === 'total') && (names.length === 0 || amounts.length > 1);
  const heads = isBelow ? above.flatMap((row) => row.pieces.filter(says)) : [];
  return amounts.flatMap((figure, at) => {
    const beside = names.filter(({ x0 }) => x0 <= figure.piece.x0);
    const head = heads.findLast((piece) => overlapAcross(piece, figure.piece) > 0);
    return [
      ...beside.map(({ plain }) => ({ ...claim(figure.value, amounts.length - 1 - at), kind: kindOf(plain), figure })),
      ...(head ? [{ ...claim(figure.value, 0), kind: kindOf(head.plain), figure }] : []),
    ];
  });
}

/** The ways in which a net, its tax and other changes make a total. */
function agreements(claimsOf: ClaimsOf, ofItems: readonly number[]): { sums: Sums; doubt: number }[] {
  const [net, due, paid] = [claimsOf('net'), claimsOf('due'), claimsOf('paid')];
  // What is left to pay and what was paid make the whole.
  const parts = due.flatMap((rest) => paid.map(({ value }) => claim(rest.value + Math.abs(value), 1)));
  const wholes = [...claimsOf('gross', 'total'), ...due, ...parts, ...paid.map(({ value }) => claim(value, 2))];
  const less = claimsOf('withheld', 'reduction').map(({ value, doubt }) => claim(-Math.abs(value), doubt));
  const changes = [claim(0, -4), ...together([...less, ...claimsOf('surcharge')])];
  const taxes = [claim(0, 20), ...together(claimsOf('tax'))];
  return [...net, ...claimsOf('total'), ...ofItems.map((sum) => claim(sum, 3))].flatMap((subtotal) =>
    taxes
      .filter((tax) => isTax(tax.value, subtotal.value) && (tax.value !== 0 || subtotal.figure))
      .flatMap((tax) =>
        changes.flatMap((change) => {
          const sum = subtotal.value + tax.value + change.value;
          const isOwn = sum === subtotal.value && !net.includes(subtotal);
          const fitting = wholes.filter(({ value, figure }) => isSame(value, sum) && figure !== subtotal.figure);
          return (isOwn ? [] : fitting).map((whole) => ({
            sums: { subtotal: subtotal.value, tax: tax.value, total: whole.value },
            doubt: subtotal.doubt + tax.doubt + change.doubt + 4 + whole.doubt,
          }));
        }),
      ),
  );
}

const claim = (value: number, doubt: number): Claim => ({ value: Math.round(100 * value) / 100, doubt });

/** Each one alone, and all lines together. */
function together(claims: readonly Claim[]): Claim[] {
  const last = claims.filter(({ doubt }) => doubt === 0);
  return [...claims, ...(last.length > 1 ? [claim(sumOf(last.map(({ value }) => value)), 0)] : [])];
}

const isTax = (tax: number, subtotal: number): boolean =>
  tax === 0 || (tax > 0 === subtotal > 0 && Math.abs(tax) < MAX_TAX * Math.abs(subtotal));

/** Where nothing adds up, only what stands there once is known; the largest total is the whole, and a tax needs one. */
function undisputed(claimsOf: ClaimsOf): Sums {
  const last = (kind: SumKind): number[] => claimsOf(kind).flatMap(({ value, doubt }) => (doubt === 0 ? [value] : []));
  const only = ([value, ...others]: readonly number[]): number | undefined => (others.length === 0 ? value : undefined);
  const totals = (['gross', 'total', 'due', 'paid'] as const).map(last).find((values) => values.length > 0) ?? [];
  const [total] = totals.sort((a, b) => Math.abs(b) - Math.abs(a));
  const [subtotal, tax] = [only(last('net')), only(last('tax'))];
  return {
    ...(subtotal !== total && { subtotal }),
    ...(isTax(tax ?? 0, total ?? 0) && { tax }),
    total,
  };
}
