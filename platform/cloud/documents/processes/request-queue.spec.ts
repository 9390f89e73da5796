/*
 * Fills a queue of two places with five tasks that end only when the test says so, and follows the
 * order in which they start.
 */
import { expect, it } from 'vitest';
import { RequestQueue } from './request-queue';

it('lets two work at once, keeps the order of the others, and forgets those who leave', async () => {
  const queue = new RequestQueue(2);
  const started: string[] = [];
  const finish = new Map<string, (error?: Error) => void>();
  const leaving = new AbortController();
  const run = (name: string, signal = new AbortController().signal) =>
    queue
      .run(signal, () => {
        started.push(name);
        return new Promise<void>((resolve, reject) => {
          finish.set(name, (error) => (error ? reject(error) : resolve()));
        });
      })
      .catch(() => undefined);

  const a = run('a');
  void run('b');
  void run('c', leaving.signal);
  void run('d');
  const e = run('e');
  // `c` leaves while still waiting, so the place that `a` frees goes to `d`.
  leaving.abort();
  await Promise.resolve();
  expect(started).toEqual(['a', 'b']);
  finish.get('a')?.(new Error('A failure frees the place as well.'));
  await a;
  await Promise.resolve();
  expect(started).toEqual(['a', 'b', 'd']);
  for (const name of ['b', 'd']) finish.get(name)?.();
  // Polled, so the test needn't know how many turns the queue takes to start `e`.
  await expect.poll(() => started).toEqual(['a', 'b', 'd', 'e']);
  finish.get('e')?.();
  await e;
});
