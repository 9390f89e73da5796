/*
 * Counts the slices that arrive within one turn of the event loop while 20 lists are walked at
 * once.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { inSlices } from './in-slices';

it('walks many lists at the same time without holding up others for longer than with one', async () => {
  const lists = Array.from({ length: 20 }, () => Array.from({ length: 10 }, (_, item) => item));
  let inThisTurn = 0;
  let most = 0;
  const walks = lists.map(async (list) => {
    const walked: number[] = [];
    for await (const some of inSlices(list, 3)) {
      most = Math.max(most, ++inThisTurn);
      walked.push(...some);
    }
    return walked;
  });
  // Four slices for each of 20 lists make 80, so 100 turns leave some to spare.
  for (let turn = 0; turn < 100; turn++) {
    await nextTurn();
    inThisTurn = 0;
  }
  expect(await Promise.all(walks)).toEqual(lists);
  expect(most).toBe(1);
});
