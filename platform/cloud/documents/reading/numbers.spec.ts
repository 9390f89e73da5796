/*
 * Pins down how written amounts become numbers and how the decimal sign of a document is found.
 * The table gives a text, the sign to read it by and the value, where undefined means that the
 * text is no clear amount. The second test takes the words of a document and expects a sign, or
 * undefined where both remain possible.
 */
import { expect, it } from 'vitest';
import { decimalSignOf, readNumber } from './numbers';

it.each([
  ['1,234.50', '.', 1234.5],
  ['1.234,50', ',', 1234.5],
  ['1.234', ',', 1234],
  ['1.234', '.', 1.234],
  ['1\u00A0234,5 €', ',', 1234.5],
  ['2 735.30', '.', undefined],
  ['292,652 255,744', '.', undefined],
  ["1,234'567", '.', undefined],
  ['+15', '.', 15],
  ['CHF 1’234.50', '.', 1234.5],
  ['($99.10)', '.', -99.1],
  ['¥ (2,983)', '.', -2983],
  ['12-', '.', -12],
  ['14.6 –', '.', undefined],
  ['$10,000–', '.', undefined],
  ['3.186,52+', ',', 3186.52],
  ['18+', '.', undefined],
  ['12)', '.', undefined],
  ['8.25%', '.', 8.25],
  ['0.5', '.', 0.5],
  ['0049', '.', undefined],
  ['2026-03-04', '.', undefined],
  ['12.03.2026', ',', undefined],
  ['4111111111111111', '.', undefined],
  ['3 chairs', '.', undefined],
  ['1,50,700.00', '.', 150700],
  ['−1\u202F204,30 €', ',', -1204.3],
  ['EUR -12.50', '.', -12.5],
  ['−4 %', '.', -4],
  ['%20', ',', 20],
  ['CHF 50.–', '.', 50],
  ['Rs. 4,500/-', '.', 4500],
  ['TL-2041', '.', undefined],
  ['- 12 -', '.', undefined],
  ['1.234', undefined, undefined],
  ['1.234,50', undefined, 1234.5],
  ['0.123', undefined, 0.123],
  ['12', undefined, 12],
] as const)('reads “%s” with “%s” as %s', (text, sign, value) => {
  // With no sign given both are tried: “1.234” would be 1.234 or 1234 and is refused, while
  // “0.123” can't be thousands because of its leading zero.
  expect(readNumber(text, sign)?.value).toBe(value);
});

it('learns from the document how it parts whole and fraction', () => {
  expect(decimalSignOf(['1.234', '12,50', '1.234.567,89'])).toBe(',');
  expect(decimalSignOf(['1,234', '12.80', '3'])).toBe('.');
  expect(decimalSignOf(['01.12.14', '02.12.14', '−2,50'])).toBe(',');
  expect(decimalSignOf(['1.440%', '0.420%', '1334.764%'])).toBe('.');
  // “19.30” may be a time, so neither sign gets a count.
  expect(decimalSignOf(['12.500', 'um', '19.30', 'Uhr'])).toBeUndefined();
  expect(decimalSignOf(['The', 'harbour', 'has', '1,820'])).toBe('.');
  expect(decimalSignOf('Budget for rent and energy, not yet audited 12,500'.split(' '))).toBe('.');
  expect(decimalSignOf(['8,647', '607', '26,241'])).toBe('.');
  expect(decimalSignOf('Umsatz der Filialen und Lager für 2026 12.500'.split(' '))).toBe(',');
  // “de” and “la” are one word short of LEAST_WORDS, so a name alone decides nothing.
  expect(decimalSignOf('Bar de la Reina, 12.500'.split(' '))).toBeUndefined();
  expect(decimalSignOf(['94,485', '-5.3%', '12,300'])).toBe('.');
  expect(decimalSignOf('Sales North 94,485 South 12,300'.split(' '))).toBe('.');
  expect(decimalSignOf('Umsatz Nord 94.485 Süd 12.300'.split(' '))).toBe(',');
  expect(decimalSignOf(['Taxi', '$2,300', 'Stamps', '$850'])).toBe('.');
  // Before “€”, three digits behind a point count for the comma only if the whole is at least 3.
  expect(decimalSignOf(['Diesel', '1.859', '€', 'Super', '1.959', '€'])).toBeUndefined();
  expect(decimalSignOf(['The', 'weights', '3.597', '1.847', '2.862', '1.256', '2.003', '1.120'])).toBeUndefined();
  // “0.862” can't be thousands, so only 5 of the 6 numbers look grouped, and it counts for the
  // point together with “The”.
  expect(decimalSignOf(['The', 'weights', '3.597', '1.847', '0.862', '1.256', '2.003', '1.120'])).toBe('.');
});
