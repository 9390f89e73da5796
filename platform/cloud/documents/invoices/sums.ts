import { overlapAcross } from '../reading/area';
import { datesIn } from './dates';
import { SUMS } from './labels';
import type { SumKind } from './labels';
import type { Figure, Row } from './rows';

export interface Sums {
  subtotal?: number;
  tax?: number;
  total?: number;
}

/** An amount that stands where the words of its kind lead. */
interface Claim {
  figure: Figure;
  value: number;
  /** How many amounts stand behind it on its line: the last one is what the line is about. */
  place: number;
}

type Claims = Readonly<Record<SumKind, readonly Claim[]>>;

interface Agreement extends Required<Sums> {
  doubt: number;
}

const CENT = 0.011;
/** No sales tax takes a larger share. */
const MAX_TAX = 0.35;
/** Further ones are the same sums again, on other pages; each doubles the ways to add them. */
const [MAX_CLAIMS, MAX_TAXES, MAX_ADJUSTMENTS] = [12, 8, 4];
/** How many lines above an amount the head of its column may stand. */
const MAX_ABOVE = 6;

export const kindOf = (plain: string): SumKind | undefined => SUMS.find(([, words]) => words.test(plain))?.[0];

export const isSame = (a: number, b: number): boolean => Math.abs(a - b) < CENT;

/** Something that is counted and priced, whatever its name says. */
export function isItem({ figures }: Row): boolean {
  const [amount, price, quantity] = figures.toReversed();
  return !!amount?.isMoney && !!price && !!quantity && isSame(price.value * quantity.value, amount.value);
}

/** Reads the sums of an invoice: those that add up, or else those that nothing contradicts. */
export function readSums(rows: readonly Row[]): Sums {
  const claims = claimsIn(rows);
  const agreements = [...withinRows(rows), ...amongClaims(claims)];
  const [best] = agreements.sort((a, b) => a.doubt - b.doubt || Math.abs(b.total) - Math.abs(a.total));
  const known = undisputed(claims);
  const total = best?.total ?? known.total ?? standingAlone(rows);
  // Without a tax between them, the tax is part of the prices.
  const tax = best?.tax === 0 ? known.tax : (best?.tax ?? known.tax);
  const subtotal = best?.subtotal ?? known.subtotal;
  return {
    ...(subtotal !== undefined && { subtotal }),
    ...(tax !== undefined && { tax }),
    ...(total !== undefined && { total }),
  };
}

/** On a receipt, the amount alone on its line needs no words. */
function standingAlone(rows: readonly Row[]): number | undefined {
  const alone = rows.filter(({ figures, texts }) => figures.length === 1 && figures[0]?.isMoney && texts.length === 0);
  return alone.length === 1 ? alone[0]?.figures[0]?.value : undefined;
}

function claimsIn(rows: readonly Row[]): Claims {
  const claims: Record<SumKind, Claim[]> = {
    ...{ carried: [], paid: [], gross: [], tax: [], due: [], net: [], adjustment: [], total: [] },
  };
  const claim = (kind: SumKind | undefined, figure: Figure, place: number): void => {
    if (kind && claims[kind].length < MAX_CLAIMS) claims[kind].push({ figure, value: figure.value, place });
  };
  rows.forEach((row, index) => {
    if (isItem(row)) return;
    const amounts = row.figures.filter(({ isMoney }) => isMoney);
    const placeOf = (amount: Figure): number => amounts.length - 1 - amounts.indexOf(amount);
    const texts = row.texts.filter(({ plain }) => /\p{L}{2}/u.test(plain) && !isDate(plain));
    const kinds = texts.map(({ plain }) => kindOf(plain));
    texts.forEach((text, at) => {
      for (const amount of amounts) if (amount.x0 > text.x0) claim(kinds[at], amount, placeOf(amount));
    });
    // Without a description it is no item, and what it is stands above.
    if (kinds.every((kind) => kind === 'total') && (kinds.length === 0 || amounts.length > 1)) {
      for (const amount of amounts) claim(headOf(amount, rows.slice(Math.max(0, index - MAX_ABOVE), index)), amount, 0);
    }
    // A name that isn't known, or was misread, with a rate below the net.
    if (claims.net.length > 0 && kinds.every((kind) => !kind) && row.texts.some(({ text }) => /\d ?%/.test(text))) {
      for (const amount of amounts) claim('tax', amount, placeOf(amount) + 1);
    }
  });
  return claims;
}

const isDate = (plain: string): boolean => datesIn(plain).some(({ from, to }) => from === 0 && to === plain.length);

/** What the nearest words above an amount say, past the other amounts of its column. */
function headOf(amount: Figure, above: readonly Row[]): SumKind | undefined {
  const heads = above.flatMap(({ texts, y1 }) =>
    texts.filter((text) => y1 < amount.y1 && overlapAcross(text, amount) > 0 && /\p{L}{2}/u.test(text.plain)),
  );
  return kindOf(heads.at(-1)?.plain ?? '');
}

/** “Total 100.00 20.00 120.00” needs no words for its parts. */
function withinRows(rows: readonly Row[]): Agreement[] {
  return rows.flatMap(({ texts, figures }) => {
    const amounts = figures.filter(({ isMoney }) => isMoney).map(({ value }) => value);
    const total = amounts.pop();
    if (total === undefined || !texts.some(({ plain }) => kindOf(plain) === 'total')) return [];
    return amounts.flatMap((subtotal, index) =>
      amounts
        .slice(index + 1)
        .filter((tax) => tax !== 0 && isTax(tax, subtotal) && isSame(subtotal + tax, total))
        .map((tax) => ({ subtotal, tax, total, doubt: 0 })),
    );
  });
}

function amongClaims({ gross, due, total, paid, net, tax, adjustment }: Claims): Agreement[] {
  const totals = [
    ...gross,
    ...total,
    ...due,
    // What is left to pay and what was paid make the whole.
    ...due.flatMap((rest) =>
      paid.map((part) => ({ ...rest, value: rest.value + Math.abs(part.value), place: part.place + 1 })),
    ),
    ...paid.map((whole) => ({ ...whole, place: whole.place + 2 })),
  ];
  const byCents = new Map<number, Claim[]>();
  for (const claim of totals) {
    const cents = Math.round(claim.value * 100);
    byCents.set(cents, [...(byCents.get(cents) ?? []), claim]);
  }
  const totalOf = (sum: number, subtotal: Claim): Claim | undefined =>
    [0, -1, 1]
      .flatMap((cent) => byCents.get(Math.round(sum * 100) + cent) ?? [])
      .find(({ figure }) => figure !== subtotal.figure);
  const added = tax.filter(({ value }) => value >= 0);
  const taxes = waysToAdd((added.length > 0 ? added : tax).slice(0, MAX_TAXES), [0, 1]);
  const adjustments = waysToAdd(adjustment.filter(({ value }) => value !== 0).slice(0, MAX_ADJUSTMENTS), [0, 1, -1]);
  const agreements: Agreement[] = [];
  for (const subtotal of [...net, ...total]) {
    for (const taxed of taxes) {
      if (!isTax(taxed.value, subtotal.value)) continue;
      for (const changed of adjustments) {
        if (taxed.count + changed.count === 0 && !net.includes(subtotal)) continue;
        const sum = subtotal.value + taxed.value + changed.value;
        const whole = totalOf(sum, subtotal);
        if (!whole) continue;
        const doubt = (taxed.count > 0 ? 0 : 20) + subtotal.place + whole.place + taxed.doubt + 4 * changed.count;
        agreements.push({ subtotal: subtotal.value, tax: rounded(taxed.value), total: rounded(whole.value), doubt });
      }
    }
  }
  return agreements;
}

const isTax = (tax: number, subtotal: number): boolean =>
  tax === 0 || (tax > 0 === subtotal > 0 && Math.abs(tax) < MAX_TAX * Math.abs(subtotal));

const rounded = (value: number): number => Math.round(value * 100) / 100;

interface Added {
  value: number;
  count: number;
  doubt: number;
}

/** All sums of some of these amounts, each taken as often as one of the factors says. */
const waysToAdd = (claims: readonly Claim[], factors: readonly number[]): Added[] =>
  claims.reduce<Added[]>(
    (ways, { value, place }) =>
      ways.flatMap((way) =>
        factors.map((factor) =>
          factor === 0 ? way : { value: way.value + factor * value, count: way.count + 1, doubt: way.doubt + place },
        ),
      ),
    [{ value: 0, count: 0, doubt: 0 }],
  );

/** Where nothing adds up, only what stands there once is known; of totals the largest, since parts have theirs too. */
function undisputed({ gross, total, due, paid, net, tax }: Claims): Sums {
  const last = (claims: readonly Claim[]): number[] =>
    claims.filter(({ place }) => place === 0).map(({ value }) => value);
  const largest = (values: readonly number[]): number | undefined =>
    values.toSorted((a, b) => Math.abs(b) - Math.abs(a))[0];
  const only = (values: readonly number[]): number | undefined => (values.length === 1 ? values[0] : undefined);
  const whole = largest(last(gross)) ?? largest(last(total)) ?? largest(last(due)) ?? largest(last(paid));
  const [subtotal, added] = [only(last(net)), only(last(tax))];
  return {
    ...(subtotal !== undefined && { subtotal }),
    ...(added !== undefined && (whole === undefined || isTax(added, whole)) && { tax: added }),
    ...(whole !== undefined && { total: whole }),
  };
}
