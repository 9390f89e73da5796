import { expect, it } from 'vitest';
import { valuesIn } from './values';

const negativesIn = (rows: readonly string[][]): number[] => {
  const cells = rows.map((texts) => texts.map((text, column) => ({ text, column, columns: 1 })));
  const values = valuesIn(cells, { decimalSign: ',', isAccount: false, dayOrder: undefined });
  return [...values.values()].flatMap(({ value }) => (value < 0 ? [value] : []));
};

it('takes amounts in parentheses for negative where plain ones stand beside, above and below them', () => {
  const changes = [
    ['Cotton', '894,9', '(498,5)'],
    ['Rice', '2.396,0', '(30,7)'],
    ['Corn', '15.817,4', '639,3'],
    ['Beans', '632,3', '(5,6)'],
    ['Oat', '168,7', '15,7'],
    ['Rye', '102,8', '14,4'],
  ];
  expect(negativesIn(changes)).toEqual([-498.5, -30.7, -5.6]);
  const errors = [
    ['Age', '1,25', '2,50'],
    ['', '(0,31)', '(0,42)'],
    ['Income', '3,75', '4,10'],
    ['', '(0,28)', '(0,39)'],
  ];
  const shares = [
    ['Men', '1.200,5', '(48,6)'],
    ['Women', '1.034,5', '(41,4)'],
    ['Children', '248,5', '(10,0)'],
    ['All', '2.483,5', '100,0'],
  ];
  expect([errors, shares].flatMap(negativesIn)).toEqual([]);
});

it('takes the numbers of columns for names', () => {
  const rows = [
    ['', '(1)', '(2)'],
    ['Taxes', '3,5', '(2,5)'],
    ['Fees', '4,5', '(4,5)'],
  ];
  const cells = rows.map((texts) => texts.map((text, column) => ({ text, column, columns: 1 })));
  const values = valuesIn(cells, { decimalSign: ',', isAccount: true, dayOrder: undefined });
  expect([...values.values()].map(({ value }) => value)).toEqual([3.5, 4.5, -2.5, -4.5]);
});
