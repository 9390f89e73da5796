import { expect, it } from 'vitest';
import { formatOf, notationOf, numbersIn } from './numbers';

/** What stands below each other on a paper, and what its cells hold: the sum is that of the paper, or the cell is a text. */
it.each([
  ['Indian thousands', '1,50,700.00 8,075.00', [150700, 8075]],
  ['signs behind', '845,00- 3.186,52+', [-845, 3186.52]],
  ['credits in brackets', '£1,408.66 (1) 22 (46.50)', [1408.66, -1, 22, -46.5]],
  ['errors of measurement', '3.81 (0.42) 7.90', [3.81, '(0.42)', 7.9]],
  ['notes in brackets, in no account', '(1) (2)', ['(1)', '(2)']],
  ['debts and credits', '5,000.00Cr 70.00Dr', [5000, -70]],
  ['payments among purchases', '12.50 30.00 100.00CR', [12.5, 30, -100]],
  ['thousands where no other number tells the sign', '12.500 985', ['12.500', 985]],
  ['thousands beside other amounts', '12.500 985 3,50', [12500, 985, 3.5]],
  ['references', '0049 1204 123456789012', ['0049', '1204', '123456789012']],
  ['phone numbers', '+44245345435', ['+44245345435']],
])('reads %s', (_, column, values) => {
  const cells = column.split(' ').map((text) => ({ text }));
  const numbers = numbersIn(cells, notationOf(column.split(' ')));
  expect(cells.map((cell) => numbers.get(cell)?.value ?? cell.text)).toEqual(values);
});

it.each([
  ['1.234,50 €', '#,##0.00" €"'],
  ['−4 %', '0" "%;"−"0" "%'],
  ['(46,50)', '0.00;"("0.00")"'],
  ['12-', '0;0"-"'],
  ['10\u00A0417', '##\\ ###'],
])('shows %s as the paper does', (text, format) => {
  const [number] = numbersIn([{ text }], { decimalSign: ',', isAccount: true, dayOrder: undefined }).values();
  expect(number && formatOf(number)).toBe(format);
});
