import { expect, it } from 'vitest';
import { formatOf, notationOf, numbersIn } from './numbers';

/** What stands below each other on a paper, and what its cells hold: the sum is that of the paper, or the cell is a text. */
it.each([
  ['Indian thousands', '1,50,700.00 | 8,075.00', [150700, 8075]],
  ['signs behind', '845,00- | 3.186,52+', [-845, 3186.52]],
  ['credits in brackets', '£1,408.66 | (1) | 22 | (46.50)', [1408.66, '(1)', 22, -46.5]],
  ['errors of measurement', '3.81 | (0.42) | 7.90', [3.81, '(0.42)', 7.9]],
  ['notes in brackets, in no account', '(1) | (2)', ['(1)', '(2)']],
  ['notes in brackets beside amounts', '€ 1.836,80 | (8 %)', [1836.8, '(8 %)']],
  ['dashes before numbers', '- 8 % | - 16 %', ['- 8 %', '- 16 %']],
  ['dashes before some numbers', '- 8 % | 16 %', [-8, 16]],
  ['debts and credits', '5,000.00Cr | 70.00Dr', [5000, -70]],
  ['payments among purchases', '12.50 | 30.00 | 100.00CR', [12.5, 30, -100]],
  ['thousands where no other number tells the sign', '12.500 | 985', ['12.500', 985]],
  ['thousands among hundreds that are all there is', '12.500 | 985 | 1.204 | 740', [12500, 985, 1204, 740]],
  ['thousands beside other amounts', '12.500 | 985 | 3,50', [12500, 985, 3.5]],
  ['thousands among hundreds', 'The | 3.597 | 732 | 14.862 | 1.256', ['The', 3597, 732, 14862, 1256]],
  ['what may be measures or thousands', 'The | 1.250 | 850 | 975 | 12.5', ['The', '1.250', 850, 975, 12.5]],
  ['weights to three places', 'The | 0.597 | 732.120 | 4.862 | 12', ['The', 0.597, 732.12, 4.862, 12]],
  ['pairs of numbers', '5 100.00 | 12 35.00', ['5 100.00', '12 35.00']],
  ['units', 'Time | 14 Std. | 8 Std.', ['Time', 14, 8]],
  ['amounts of several units', '2 j | 14,5 h | 34,4 m²', [2, 14.5, 34.4]],
  ['days of one month', '8 Dec | 22 Dec', ['8 Dec', '22 Dec']],
  ['days of several months', '28 Feb | 1 Mar', ['28 Feb', '1 Mar']],
  ['marks of notes', '23,000.50 | 64,000* | 25,000 (b)', [23000.5, 64000, 25000]],
  ['what of a number is meant', '23 (2) | 64', ['23 (2)', 64]],
  ['references', '0049 | 123456789012', ['0049', '123456789012']],
  ['phone numbers', '+44245345435', ['+44245345435']],
])('reads %s', (_, column, values) => {
  const cells = column.split(' | ').map((text) => ({ text }));
  const numbers = numbersIn(cells, notationOf(column.split(/ \| | /)));
  expect(cells.map((cell) => numbers.get(cell)?.value ?? cell.text)).toEqual(values);
});

it.each([
  ['1.234,50 €', '#,##0.00" €"'],
  ['−4 %', '0" "%;"−"0" "%'],
  ['(46,50)', '0.00;"("0.00")"'],
  ['12-', '0;0"-"'],
  ['10\u00A0417', '#,##0'],
])('shows %s as the paper does', (text, format) => {
  const [number] = numbersIn([{ text }], { decimalSign: ',', isAccount: true, dayOrder: undefined }).values();
  expect(number && formatOf(number)).toBe(format);
});
