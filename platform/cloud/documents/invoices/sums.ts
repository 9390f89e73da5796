import { overlapAcross } from '../reading/area';
import { kindOf } from './labels';
import type { SumKind } from './labels';
import { says } from './rows';
import type { Piece, PlacedFigure, Row } from './rows';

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
  const [best] = agreements(claimsOf, ofItems).sort(
    (a, b) => a.doubt - b.doubt || Math.abs(b.total) - Math.abs(a.total),
  );
  const known = undisputed(claimsOf);
  if (!best) return known;
  // Without a tax between them, the tax is part of the prices.
  return { subtotal: best.subtotal, tax: best.tax === 0 ? known.tax : best.tax, total: best.total };
}

function claimsIn({ pieces, amounts }: Row, above: readonly Row[]): Claim[] {
  const names = pieces.filter(says);
  // Without a description it is no item, and what it is stands above.
  const isBelow = names.every(({ plain }) => kindOf(plain) === 'total') && (names.length === 0 || amounts.length > 1);
  return amounts.flatMap((figure, at) => [
    ...names
      .filter(({ x0 }) => x0 <= figure.piece.x0)
      .map(({ plain }) => ({ kind: kindOf(plain), value: figure.value, figure, doubt: amounts.length - 1 - at })),
    ...(isBelow ? [{ kind: headOf(figure.piece, above), value: figure.value, figure, doubt: 0 }] : []),
  ]);
}

/** What the nearest words above an amount say, past the other amounts of its column. */
function headOf(amount: Piece, above: readonly Row[]): SumKind | undefined {
  const heads = above.flatMap(({ pieces }) =>
    pieces.filter((piece) => says(piece) && overlapAcross(piece, amount) > 0),
  );
  return kindOf(heads.at(-1)?.plain ?? '');
}

/** The ways in which a net, its tax and other changes make a total. */
function agreements(
  claimsOf: ClaimsOf,
  ofItems: readonly number[],
): (Required<{ [K in keyof Sums]: number }> & { doubt: number })[] {
  const [net, paid] = [claimsOf('net'), claimsOf('paid')];
  const wholes = [
    ...claimsOf('gross', 'total', 'due'),
    // What is left to pay and what was paid make the whole.
    ...claimsOf('due').flatMap((rest) =>
      paid.map(({ value, doubt }) => claim(rest.value + Math.abs(value), doubt + 1)),
    ),
    ...paid.map((whole) => ({ ...whole, doubt: whole.doubt + 2 })),
  ];
  const less = claimsOf('withheld', 'reduction').map((change) => ({ ...change, value: -Math.abs(change.value) }));
  const changes = [claim(0, -4), ...together([...less, ...claimsOf('surcharge')])];
  const added = [claim(0, 20), ...together(claimsOf('tax'))].flatMap(({ value: tax, doubt }) =>
    changes.map((change) => ({ tax, value: tax + change.value, doubt: doubt + change.doubt + 4 })),
  );
  return [...net, ...claimsOf('total'), ...ofItems.map((sum) => claim(sum, 3))].flatMap((subtotal) =>
    added
      .filter(
        ({ tax, value }) =>
          isTax(tax, subtotal.value) && (subtotal.figure ? value !== 0 || net.includes(subtotal) : tax !== 0),
      )
      .flatMap(({ tax, value, doubt }) =>
        wholes
          .filter((whole) => isSame(subtotal.value + value, whole.value) && whole.figure !== subtotal.figure)
          .map((whole) => ({
            ...{ subtotal: subtotal.value, tax, total: whole.value },
            doubt: subtotal.doubt + doubt + whole.doubt,
          })),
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

/** Where nothing adds up, only what stands there once is known; of totals the largest, since parts have theirs too. */
function undisputed(claimsOf: ClaimsOf): Sums {
  const last = (kind: SumKind): number[] => claimsOf(kind).flatMap(({ value, doubt }) => (doubt === 0 ? [value] : []));
  const only = ([value, ...others]: readonly number[]): number | undefined => (others.length === 0 ? value : undefined);
  const totals = (['gross', 'total', 'due', 'paid'] as const).map(last).find((values) => values.length > 0) ?? [];
  const [total] = totals.sort((a, b) => Math.abs(b) - Math.abs(a));
  const [subtotal, tax] = [only(last('net')), only(last('tax'))];
  return {
    subtotal: subtotal === total ? undefined : subtotal,
    tax: tax && total && !isTax(tax, total) ? undefined : tax,
    total,
  };
}
