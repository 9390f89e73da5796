import { expect, it } from 'vitest';
import { cutAt, cutsIn } from './cuts';

it('parts two tables with as few columns as both can share', () => {
  const items = [
    { from: 90, to: 120, at: 118 },
    { from: 160, to: 200, at: 198 },
  ];
  const sums = [{ from: 130, to: 190, at: 188 }];
  const cuts = cutsIn([...items, ...sums]);
  expect(cuts).toHaveLength(2);
  expect([...items, ...sums].map((white) => cutAt(cuts, white.to))).toEqual([0, 1, 1]);
});
