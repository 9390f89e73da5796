import { CLEAR_CODES, CURRENCY_CODES } from '../reading/numbers';
import { mostFrequent } from '../usual-values';

/** In a text; a reference may begin with the same letters. */
const NAMED = new RegExp(`(?<!\\p{L})(?:${CLEAR_CODES})(?![\\p{L}\\d])`, 'gu');

/** What only the invoices of a country say that shares its sign with others. */
const COUNTRIES: Readonly<Record<string, RegExp>> = {
  USD: /\b(?:usa|u\.s\.a|united states|sales tax)\b/,
  CAD: /\b(?:canada|hst|pst|qst)\b|\w\.ca\b/,
  AUD: /\b(?:australia|abn)\b/,
  NZD: /\bnew zealand\b/,
  SGD: /\bsingapore\b/,
  HKD: /\bhong kong\b/,
  MXN: /\b(?:mexico|rfc)\b/,
  SEK: /\b(?:sverige|sweden|att betala|bankgiro|orgnr|beskrivning|fakturadatum)\b/,
  NOK: /\b(?:norge|norway|mva|a betale|antall)\b/,
  DKK: /\b(?:danmark|denmark|cvr|at betale|belob)\b/,
};
/** Signs that mean something else than usual, or nothing. */
const OTHERS: Record<string, string> = { C$: 'CAD', US$: 'USD', Rs: 'INR', Fr: 'CHF', SFr: 'CHF', TL: 'TRY' };

/** The currency beside most amounts, or else the one that the text names; undefined if a sign may mean several. */
export function currencyOf(signs: readonly string[], text: string, plain: string): string | undefined {
  const code = mostNamed(signs.filter((found) => CURRENCY_CODES.includes(found)));
  // A single sign may be misread.
  const word = signs.length < 2 && /\beuros?\b/.test(plain) ? '€' : undefined;
  const sign = (word ?? mostNamed(signs) ?? mostNamed(text.match(/\p{Sc}/gu) ?? []))?.replace('Kr', 'kr');
  const possible = CURRENCY_CODES.filter((currency) => signOf(currency, 'narrowSymbol') === sign);
  // The text may name others as well, such as that of an account.
  const named = mostNamed(
    (text.match(NAMED) ?? []).filter((found) => possible.length === 0 || possible.includes(found)),
  );
  if (code || named || !sign) return code ?? named;
  const [here, ...others] = possible.filter((currency) => COUNTRIES[currency]?.test(plain));
  if (here) return others.length === 0 ? here : undefined;
  const usual = OTHERS[sign] ?? CURRENCY_CODES.find((currency) => signOf(currency, 'symbol') === sign);
  return usual ?? (possible.length === 1 ? possible[0] : undefined);
}

function mostNamed(currencies: readonly string[]): string | undefined {
  const counts = new Map<string, number>();
  for (const currency of currencies) counts.set(currency, (counts.get(currency) ?? 0) + 1);
  return mostFrequent(counts);
}

const signOf = (currency: string, currencyDisplay: 'symbol' | 'narrowSymbol'): string | undefined =>
  new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay })
    .formatToParts(0)
    .find(({ type }) => type === 'currency')?.value;
