import { mostFrequent } from '../usual-values';
import { plainWords } from './labels';

const CODES = Intl.supportedValuesOf('currency');
const SIGN = `(?:[A-Z]{1,2})?\\p{Sc}|${CODES.join('|')}|[Kk]r|zł|Kč|Ft|S?Fr|Rs|TL|Bs|RM|Rp|F?CFA|F`;
const BESIDE = new RegExp(`(?<!\\p{L})(?:${SIGN})(?!\\p{L})\\.?`, 'u');

/** The currencies that a sign stands for, by what only their countries' invoices say. */
const MEANINGS: Readonly<Record<string, readonly (readonly [currency: string, country: RegExp])[]>> = {
  $: [
    ['USD', /\b(?:usa|u\.s\.a|united states|sales tax)\b/],
    ['CAD', /\b(?:canada|hst|pst|qst)\b|\w\.ca\b/],
    ['AUD', /\b(?:australia|abn)\b/],
    ['NZD', /\bnew zealand\b/],
    ['SGD', /\bsingapore\b/],
    ['HKD', /\bhong kong\b/],
    ['MXN', /\b(?:mexico|rfc)\b/],
  ],
  kr: [
    ['SEK', /\b(?:sverige|sweden|att betala|bankgiro|orgnr|beskrivning|fakturadatum)\b/],
    ['NOK', /\b(?:norge|norway|mva|a betale|antall)\b/],
    ['DKK', /\b(?:danmark|denmark|cvr|at betale|belob)\b/],
  ],
};
/** What each sign usually stands for; “C$” is one of Nicaragua too. */
const USUAL = new Map([
  ...CODES.flatMap((code) => [[signOf(code, 'narrowSymbol'), code] as const]),
  ...CODES.flatMap((code) => [[signOf(code, 'symbol'), code] as const]),
  ...Object.entries({ US$: 'USD', C$: 'CAD', AU$: 'AUD', Rs: 'INR', Fr: 'CHF', SFr: 'CHF', TL: 'TRY' }),
]);

/** Codes that are words too count beside amounts only. */
const WORDS = ['ALL', 'BAM', 'CUP', 'GEL', 'MAD', 'MOP', 'PEN', 'SOS', 'TOP', 'TRY'];
const NAMED = new RegExp(`(?<!\\p{L})(?:${CODES.filter((code) => !WORDS.includes(code)).join('|')})(?!\\p{L})`, 'gu');

/** Parts an amount from its currency. */
export function withoutCurrency(text: string): { number: string; sign?: string } {
  const sign = BESIDE.exec(text)?.[0];
  return sign ? { number: text.replace(sign, ''), sign: sign.replace('.', '') } : { number: text };
}

/** The currency beside most amounts, or else the one that the text names; undefined if a sign may mean several. */
export function currencyOf(signs: readonly string[], text: string): string | undefined {
  const sign = mostNamed(signs.filter((found) => CODES.includes(found))) ?? mostNamed(text.match(NAMED) ?? []);
  if (sign) return sign;
  const [usual = ''] = [mostNamed(signs)?.replace('Kr', 'kr')];
  const countries = MEANINGS[usual]?.filter(([, country]) => country.test(plainWords(text))) ?? [];
  return countries.length === 0 ? USUAL.get(usual) : countries.length === 1 ? countries[0]?.[0] : undefined;
}

function mostNamed(currencies: readonly string[]): string | undefined {
  const counts = new Map<string, number>();
  for (const currency of currencies) counts.set(currency, (counts.get(currency) ?? 0) + 1);
  return mostFrequent(counts);
}

function signOf(currency: string, currencyDisplay: 'symbol' | 'narrowSymbol'): string {
  const parts = new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay }).formatToParts(0);
  return parts.find(({ type }) => type === 'currency')?.value ?? '';
}
