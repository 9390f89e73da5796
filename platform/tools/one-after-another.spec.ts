/*
 * Checks the order of tasks by a shared list of steps, and each caller's own result.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { oneAfterAnother } from './one-after-another';

it('runs one task at a time, in order; a failure is its own caller’s alone', async () => {
  const inTurn = oneAfterAnother();
  const steps: string[] = [];
  // The first task waits longest: if they ran side by side, “c ends” would come before “a ends”.
  const task = (name: string, ms: number) => async () => {
    steps.push(`${name} begins`);
    await wait(ms);
    steps.push(`${name} ends`);
    if (name === 'b') throw new Error('b failed');
    return name;
  };
  // All three are queued before the first begins, and `allSettled` also waits for those behind the
  // failed one.
  const results = await Promise.allSettled([inTurn(task('a', 20)), inTurn(task('b', 5)), inTurn(task('c', 0))]);
  expect(results).toEqual([
    { status: 'fulfilled', value: 'a' },
    { status: 'rejected', reason: new Error('b failed') },
    { status: 'fulfilled', value: 'c' },
  ]);
  expect(steps).toEqual(['a begins', 'a ends', 'b begins', 'b ends', 'c begins', 'c ends']);
});
